#include "sim/core/cells.h"
#include "sim/flight/flight.h"
#include "sim/missions/guard.h"
#include "sim/missions/pads.h"
#include "sim/orders/current_order.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/planes/spatial.h"
#include "sim/types/unit_type.h"
#include "sim/units/slots.h"
#include "sim/units/unit_scripts.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <tuple>

// Guards that fly. They circle, and look after their ward each time round.
namespace vh::sim::missions {
namespace {

using namespace mission_event;

bool isAircraft(const UnitType& type) { return type.canFly && type.maxVelocity > Fixed(); }

void flyTo(Order& order, const RetailFlightGoal& goal) {
    order.flightGoal.emplace(goal);
    order.missionA.pending &= ~wayNotes;
    order.missionA.waitMask = wayOver;
}

// Round a point, at the distance of the first weapon; looks about at each turn and once a second.
void circle(const World& world, const Unit& unit, Order& order, const RetailFlightVector& centre,
            std::int32_t unarmedRadius) {
    const auto& weapons = unit.type->weapons;
    const std::int32_t radius = weapons.empty() ? unarmedRadius : std::max(0, weapons.front().range + 160);
    flyTo(order, flight::passBy(flight::runPoint(centre, order.circleAngle, radius), 128));
    order.missionA.waitMask |= timer | wardHit;
    order.missionA.wakeTick = world.clock.tick + 30;
}

void turn(World& world, Order& order) {
    order.circleAngle = static_cast<Bam>(order.circleAngle - 0x4000 - world.gameRand(8192));
}

}  // namespace

void tickFlyingGuard(World& world, Unit& unit) {
    Order& order = currentOf(unit);
    const Unit* const ward = order.guard ? world.unit(order.targetId) : nullptr;
    if (!ward || !ward->alive() || !ward->type) return;

    RetailMissionState& mission = order.missionA;
    const auto hitTick = static_cast<std::uint32_t>(ward->hits.lastHitTick);
    if (unit.missions.wardHitSeen < hitTick) mission.pending |= wardHit;
    const auto [runs, events] = takeEvents(unit, mission, world.clock.tick);
    if (!runs) return;
    if (flight::isOffMap(world, unit)) return flyTo(order, flight::backToMap(world, unit));
    order.spotX = ward->x;
    order.spotZ = ward->z;

    switch (FlightGuardStage{mission.stage}) {
        case GuardTakesOff:
            flight::beginFlight(world, unit);
            order.circleAngle = static_cast<Bam>(world.gameRand(65536));
            mission.stage = GuardJoins;
            if (flight::flyerTakeOff(world, unit, order, true)) return;
            [[fallthrough]];
        case GuardJoins:
            setSlotsAuto(world, unit);
            mission.stage = GuardCircles;
            break;
        case GuardCircles:
            if (events & wardHit) {
                unit.missions.wardHitSeen = hitTick;
                if (guardDefend(world, unit, *ward)) return;
            }
            if (unit.type->builder) {
                if (const GuardJob job = guardHelpPick(world, unit, *ward)) {
                    mission.wakeTick = world.clock.tick + 30 + static_cast<std::uint32_t>(world.gameRand(15));
                    return guardInsertJob(world, unit, job);
                }
            }
            if (events & wayOver) turn(world, order);
    }
    const bool isAloft = ward->type->canFly && ward->flightState == flight_state::airborne;
    const Fixed height = isAloft ? ward->flightHeight : ward->groundHeight;
    circle(world, unit, order, {ward->x, height, ward->z}, 320);
}

// ---------------------------------------------------------------------------------------------------------
// The ward is lost.

namespace {

// The first of the player's ground units in sight, by blocks of the map.
std::int32_t seekGuardFind(const World& world, const Unit& unit) {
    const std::int32_t radius = std::max(0, unit.type->sightDistance * (world.rules.doubleSight ? 2 : 1));
    const auto orderOf = [](const Unit& u) { return std::tuple(u.z.raw() >> 23, u.x.raw() >> 23, u.id); };
    const Unit* best = nullptr;
    spatial::forUnitsNear(world, unit.x, unit.z, radius, [&](std::size_t i) {
        const Unit& other = world.roster.units[i];
        if (&other != &unit && other.alive() && other.type && !other.type->canFly && other.carrierId == 0 &&
            other.health.floorInt() >= 1 && world.allied(unit.owner, other.owner) &&
            distanceSq(unit.x, unit.z, other.x, other.z) <= std::int64_t{radius} * radius &&
            (!best || orderOf(other) < orderOf(*best)))
            best = &other;
        return true;
    });
    return best ? best->id : 0;
}

bool seeksWard(const Unit& unit) { return !unit.orders.empty() && unit.orders.front().seekWard; }

void takeWard(World& world, Unit& unit, const Unit& ward) {
    Order order = orderAt(world, ward.x, ward.z);
    order.targetId = ward.id;
    order.guard = true;
    unit.orders.insert(unit.orders.begin(), std::move(order));
    unit.missions.guardNextTick = 0;
    unit.missions.guardJobTarget = unit.missions.guardJobWard = 0;
    unit.missions.wardHitSeen = static_cast<std::uint32_t>(ward.hits.lastHitTick);
    tickFlyingGuard(world, unit);
}

void search(World& world, Unit& unit, std::uint32_t events) {
    Order& order = unit.orders.front();
    if (flight::isOffMap(world, unit)) return flyTo(order, flight::backToMap(world, unit));
    if (unit.orders.size() > 1) return dropLeg(world, unit);  // There is something else to do by now.
    if (order.missionA.stage == GuardTakesOff) {
        if (order.x == Fixed() && order.z == Fixed()) {
            order.x = unit.x;
            order.z = unit.z;
        }
        order.circleAngle = static_cast<Bam>(world.gameRand(65536));
        order.missionA.stage = GuardCircles;
    }
    if (const std::int32_t pad = pads::airPadDetour(world, unit)) {
        order.flightGoal.reset();
        order.missionA = {};
        return pads::pushAirPadLanding(world, unit, pad);
    }
    if (const Unit* const ward = world.unit(seekGuardFind(world, unit))) {
        if (!unit.type->canGuard) return dropLeg(world, unit);
        order.flightGoal.reset();
        order.missionA.waitMask = timer;
        order.missionA.wakeTick = world.clock.tick + 30 + static_cast<std::uint32_t>(world.gameRand(15));
        return takeWard(world, unit, *ward);
    }
    if (events & wayOver) turn(world, order);
    circle(world, unit, order, {order.x, unit.flightHeight, order.z}, 160);
}

}  // namespace

bool seekLostWard(World& world, Unit& unit) {
    if (!isAircraft(*unit.type) || unit.orders.size() != 1 || !unit.orders.front().guard) return false;
    const Order lost = std::move(unit.orders.front());
    Order& order = unit.orders.front() = orderAt(world, lost.spotX, lost.spotZ);
    order.seekWard = true;
    order.convoyId = lost.convoyId;
    order.commandId = lost.commandId;
    cancelPath(world, unit);
    unit.lastSearchTick = -1;
    tickSeekGuard(world, unit);
    return true;
}

void tickSeekGuard(World& world, Unit& unit) {
    const bool isAble = unit.alive() && unit.paralysisTicks <= 0 && !unit.underConstruction;
    if (isAble && seeksWard(unit)) {
        const auto [runs, events] = takeEvents(unit, unit.orders.front().missionA, world.clock.tick);
        if (runs) search(world, unit, events);
    }
    if (seeksWard(unit)) {
        flight::flyMissionGoal(world, unit, unit.orders.front());
    } else if (pads::isOnPadTrip(unit)) {
        flight::flyAirPadGoal(world, unit, unit.orders.front());
    } else if (!unit.orders.empty()) {
        flight::tickFlightMovement(world, unit, false);
        notifyMovement(world, unit);
    } else {
        flight::tickFlightBody(world, unit);
        notifyMovement(world, unit);
    }
}

}  // namespace vh::sim::missions
