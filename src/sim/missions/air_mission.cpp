#include "sim/missions/air_mission.h"

#include "sim/combat/firing.h"
#include "sim/core/trig.h"
#include "sim/missions/pads.h"
#include "sim/orders/entry.h"
#include "sim/orders/queue.h"
#include "sim/types/unit_type.h"
#include "sim/units/slots.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

namespace vh::sim::missions {

using namespace mission_event;

bool AirMission::isAircraft() const { return unit.type->canFly && unit.type->mobile; }

std::int32_t AirMission::reach() const {
    return unit.type->weapons.empty() ? 0 : unit.type->weapons.front().range;
}

void AirMission::takeOff() {
    flight::beginFlight(world, unit);
    unit.pendingEvents &= ~wayNotes;
    flight::flyerTakeOff(world, unit, front(), true);
}

void AirMission::flyTo(const RetailFlightGoal& goal) {
    front().flightGoal.emplace(goal);
    front().missionA.pending &= ~wayNotes;
    front().missionA.waitMask = wayOver;
}

RetailFlightGoal AirMission::approach(const RetailFlightVector& target, std::int32_t radius) {
    const RetailFlightVector here = flight::positionOf(unit);
    const std::int64_t x = (here.x - target.x).raw(), z = (here.z - target.z).raw();
    const auto away = static_cast<std::int32_t>(isqrt64(static_cast<std::uint64_t>(x * x + z * z)) >> 16);
    const std::int32_t aside = world.gameRand(0x4000) - 0x2000;
    return flight::passBy(flight::runPoint(here, static_cast<Bam>(retailDirection(x, z) + aside), away / 2),
                          radius);
}

void AirMission::dropTargets() {
    for (int slot = 0; slot < weaponSlots; ++slot) dropSlotTarget(world, unit, slot);
    setSlotsAuto(world, unit);
}

RetailFlightVector AirMission::aimPoint(const Unit* target) const {
    const Order& order = unit.orders.front();
    if (!target) return {order.spotX, Fixed(), order.spotZ};
    return {target->x, heightOf(*target), target->z};
}

void AirMission::aim(const Unit* target) {
    setSlotMode(world, unit, 0, false);
    if (target) {
        setSlotTarget(unit, 0, target->id);
    } else {
        const Order& order = front();
        setSlotPoint(unit, 0,
                     {static_cast<std::int16_t>(order.spotX.floorInt()),
                      static_cast<std::int16_t>(order.spotZ.floorInt())});
    }
}

bool AirMission::isPointDone(const Unit* target) const { return !target && unit.orders.size() > 1; }

bool AirMission::goToPad() {
    const std::int32_t pad = pads::airPadDetour(world, unit);
    if (pad == 0) return false;
    front().flightGoal.reset();
    front().missionA.waitMask = 0;
    front().missionA.stage = firstStage;
    pads::pushAirPadLanding(world, unit, pad);
    if (!unit.orders.empty()) flight::flyAirPadGoal(world, unit, front());
    return true;
}

void AirMission::giveUpAll() {
    orders::clearOrders(world, unit);
    unit.lastSearchTick = -1;
}

}  // namespace vh::sim::missions
