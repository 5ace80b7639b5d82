/*
 * Marks idle flyers that are asked to lift, with the spot they stood on and the tick until which
 * the request holds.
 */
#include "sim/flight/lift_requests.h"

#include "sim/types/unit_type.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim::flight {

bool isIdleFlyer(const Unit& unit) {
    const UnitWork& work = unit.work;
    return unit.alive() && unit.type && unit.type->canFly && unit.type->maxVelocity > Fixed() &&
           unit.maxSpeed > Fixed() && !unit.underConstruction && unit.carrierId == 0 && unit.orders.empty() &&
           work.buildTarget == 0 && work.repairTarget == 0 && work.reclaimTarget == 0 &&
           unit.factory.productionQueue.empty() && !unit.factory.repeatType &&
           unit.transport.attached.empty() && !unit.flight.retainedGoal && !unit.flight.idleLanding;
}

bool rirozoLiftable(const World& world, const Unit& unit, int player) {
    if (!isIdleFlyer(unit) || !world.allied(unit.owner, player)) return false;
    // One already asked stays liftable in the air and without regard to its cooldown.
    return unit.flight.liftRequested ||
           (unit.flightState == flight_state::onGround && world.clock.tick >= unit.flight.liftCooldownUntil);
}

void requestRirozoLift(const World& world, Unit& unit, LiftNeed need) {
    const std::uint32_t now = world.clock.tick;
    UnitFlight& flight = unit.flight;
    if (!flight.liftRequested) {
        flight.liftRequested = true;
        flight.liftSpotX = unit.x;
        flight.liftSpotZ = unit.z;
        flight.liftRequestTick = now;
    }
    // `Underneath` renews the time without end. Other needs stop at a limit counted from the first
    // request: were `liftTicks` 30 and `longestLiftTicks` 100, a call after 90 ticks would give
    // 100, not 120, and one after 100 would change nothing.
    if (need == LiftNeed::Underneath) {
        flight.liftDeadline = now + liftTicks;
    } else if (now - flight.liftRequestTick < longestLiftTicks) {
        flight.liftDeadline = std::min(flight.liftRequestTick + longestLiftTicks, now + liftTicks);
    }
}

}  // namespace vh::sim::flight
