#include "sim/missions/lifts.h"

#include "sim/combat/aiming.h"
#include "sim/combat/firing_spots.h"
#include "sim/combat/own_attacks.h"
#include "sim/combat/ranges.h"
#include "sim/combat/targets.h"
#include "sim/core/trig.h"
#include "sim/flight/flight.h"
#include "sim/flight/lift_requests.h"
#include "sim/navigator/navigator.h"
#include "sim/types/unit_type.h"
#include "sim/units/piece_points.h"
#include "sim/units/slots.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace vh::sim::missions {
namespace {

// Ticks for which a flyer stays down after a lift, and after one that went on for as long as it may.
constexpr std::uint32_t restTicks = 240, longRestTicks = 600;

void hoverOver(World& world, Unit& unit, Fixed x, Fixed z, std::optional<Bam> heading = {}) {
    if (unit.flightState != flight_state::airborne) {
        flight::beginFlight(world, unit);
        flight::changeFlightState(world, unit, flight_state::airborne);
    }
    const std::int32_t altitude = flight::cruiseAltitude(world, unit);
    flight::steer(unit, {{x, flight::nearHeight(altitude), z}, Fixed::fromInt(altitude), heading});
    flight::tickFlightBody(world, unit);
}

void comeDown(Unit& unit) {
    if (unit.flightState == flight_state::airborne) unit.flight.idleLanding.emplace();
}

void endLift(const World& world, Unit& unit, std::uint32_t rest) {
    unit.flight.liftRequested = false;
    unit.flight.liftCooldownUntil = world.clock.tick + rest;
}

bool findsAttack(World& world, Unit& unit) {
    constexpr std::uint32_t scanPeriod = 8;
    if (unit.flightState != flight_state::airborne ||
        (world.clock.tick + static_cast<std::uint32_t>(unit.id)) % scanPeriod != 0)
        return false;
    nav::noteFlyerEvent(world, nav::FlyerEvent::LiftedTargetScan);
    const std::int32_t target = combat::retailHostScan(world, unit);
    return target != 0 && combat::retailMissionAttack(world, unit, target, MissionAttack::Lift);
}

// Returns the target of the first slot that has chosen one which is in range.
const Unit* targetInRange(const World& world, const Unit& unit) {
    for (int slot = 0; slot < slotCount(*unit.type); ++slot) {
        if ((unit.weapons.slotAuto >> slot & 1) == 0) continue;
        const Unit* const target = world.unit(unit.weapons.slotTarget[static_cast<std::size_t>(slot)]);
        if (target && target->alive() && target->health > Fixed() &&
            combat::slotInRange(world, unit, *target, slot))
            return target;
    }
    return nullptr;
}

// A flyer cannot turn on the ground.
bool facesAway(const World& world, const Unit& unit, const Unit& target) {
    constexpr std::int32_t leastTolerance = 512;
    if (!combat::slotNeedsFacing(*unit.type)) return false;
    for (int slot = 0; slot < slotCount(*unit.type); ++slot) {
        const auto index = static_cast<std::size_t>(slot);
        if (unit.weapons.slotTarget[index] != target.id) continue;
        const auto aim = combat::queryWeaponAim(world, unit, target, slot);
        if (aim && std::abs(static_cast<std::int16_t>(aim->facing - unit.heading)) >
                       std::max(unit.type->weapons[index].tolerance, leastTolerance))
            return true;
    }
    return false;
}

bool beginHold(const World& world, Unit& unit, const Unit& target) {
    if (unit.flightState != flight_state::onGround ||
        !(combat::shotBlockedHere(unit, target) || facesAway(world, unit, target)))
        return false;
    unit.flight.holdLift = true;
    unit.flight.holdX = unit.x;
    unit.flight.holdZ = unit.z;
    unit.blocked.noArcTargetId = 0;
    unit.blocked.noArcCount = unit.blocked.repositionCount = 0;
    return true;
}

}  // namespace

bool tickRirozoLift(World& world, Unit& unit) {
    UnitFlight& lift = unit.flight;
    lift.liftRequested = lift.liftRequested && flight::isIdleFlyer(unit);
    if (!lift.liftRequested) return false;
    if (world.clock.tick >= lift.liftDeadline) {
        const bool wasLong = world.clock.tick - lift.liftRequestTick >= flight::longestLiftTicks - 1;
        if (wasLong) nav::noteFlyerEvent(world, nav::FlyerEvent::LongLift);
        endLift(world, unit, wasLong ? longRestTicks : restTicks);
        comeDown(unit);
        return false;
    }
    if (findsAttack(world, unit)) {
        endLift(world, unit, restTicks);
        return false;
    }
    hoverOver(world, unit, lift.liftSpotX, lift.liftSpotZ);
    return true;
}

bool tickHoldLift(World& world, Unit& unit) {
    UnitFlight& lift = unit.flight;
    if (unit.standing.moveOrder != move_order::holds || unit.standing.fireOrder == fire_order::holds ||
        lift.liftRequested || !flight::isIdleFlyer(unit)) {
        lift.holdLift = false;
        return false;
    }
    const Unit* const target = targetInRange(world, unit);
    if (!lift.holdLift && !(target && beginHold(world, unit, *target))) return false;

    std::optional<Bam> heading;
    if (target) {
        lift.holdLiftUntil = world.clock.tick + flight::liftTicks;
        const Point3 spot = sweetSpot(world, target->id);
        heading = retailDirection((unit.x - spot[0]).raw(), (unit.z - spot[2]).raw());
    } else if (world.clock.tick >= lift.holdLiftUntil) {
        lift.holdLift = false;
        comeDown(unit);
        return false;
    }
    hoverOver(world, unit, lift.holdX, lift.holdZ, heading);
    return true;
}

}  // namespace vh::sim::missions
