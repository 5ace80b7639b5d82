#include "sim/orders/current_order.h"

#include "sim/core/trig.h"
#include "sim/orders/queue.h"
#include "sim/planes/footprint.h"
#include "sim/search/path_goal.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>

namespace vh::sim {
namespace {

Cell cellOf(const Unit& unit, Fixed x, Fixed z) {
    const CellRect cells = footprintOf(*unit.type, x, z);
    return {cells.x, cells.z};
}

std::int64_t cellsSq(Cell a, Cell b) {
    const std::int64_t dx = a.x - b.x, dz = a.z - b.z;
    return dx * dx + dz * dz;
}

bool isFlying(const UnitType& type) { return type.canFly && type.maxVelocity > Fixed(); }

bool isAtRing(Cell at, Cell centre, std::int64_t mostCellsSq, std::int32_t innerRadius) {
    const std::int64_t away = cellsSq(at, centre), inner = innerRadius / cellSize;
    return away <= mostCellsSq && away >= inner * inner;
}

bool retailGroundUnitMission(const Unit& unit, const Order& o) {
    return unit.type && !unit.type->canFly && unit.type->maxVelocity > Fixed() && (isAttack(o) || o.guard);
}

}  // namespace

Dispatch takeEvents(Unit& unit, RetailMissionState& mission, std::uint32_t now) {
    if (mission.wakeTick <= now) {
        mission.pending |= mission_event::timer;
        mission.wakeTick = noTimer;
    }
    const std::uint32_t events = (mission.pending | unit.pendingEvents) & mission.waitMask;
    if (mission.waitMask != 0 && events == 0) return {};
    unit.pendingEvents &= ~events;
    mission.pending &= ~events;
    mission.waitMask = 0;
    return {true, events};
}

RetailGroundPoint wholePoint(Fixed x, Fixed z) {
    return {static_cast<std::int16_t>(x.floorInt()), static_cast<std::int16_t>(z.floorInt())};
}

std::int32_t distance(RetailGroundPoint a, RetailGroundPoint b) {
    const std::int64_t x = a.x - b.x, z = a.z - b.z;
    return static_cast<std::int32_t>(isqrt64(static_cast<std::uint64_t>(x * x + z * z)));
}

Fixed snappedGoal(Fixed goal, std::int32_t size) { return footprintCentre(firstCell(goal, size), size); }

void resetGroundSegment(const Unit& unit, Order& order) {
    if (!order.goalSnapped) {
        order.snappedGoalX = order.x;
        order.snappedGoalZ = order.z;
        order.goalSnapped = true;
    }
    order.x = snappedGoal(order.snappedGoalX, unit.type->footprintX);
    order.z = snappedGoal(order.snappedGoalZ, unit.type->footprintZ);
    order.segmentX = Fixed::fromInt(unit.x.floorInt());
    order.segmentZ = Fixed::fromInt(unit.z.floorInt());
    order.segmentStarted = true;
    order.reached = false;
}

bool standsOnRing(const Unit& unit, const RetailRingGoal& ring) {
    return isAtRing(cellOf(unit, unit.x, unit.z), {ring.centreX, ring.centreZ}, ring.outerCellsSq,
                    ring.innerRadius);
}

bool groundMissionAccepts(const Unit& unit, const Order& order) {
    // Pushed out of the way and stuck twice: far enough is good enough.
    if (order.exitSet && unit.motion.blockedSteps > 1 &&
        (std::abs(unit.x.floorInt() - order.exitX.floorInt()) >= cellSize * unit.type->footprintX ||
         std::abs(unit.z.floorInt() - order.exitZ.floorInt()) >= cellSize * unit.type->footprintZ))
        return true;

    return groundMissionAcceptsCell(unit, order, cellOf(unit, unit.x, unit.z));
}

bool groundMissionAcceptsCell(const Unit& unit, const Order& order, Cell here) {
    if (order.rectGoal) return hasArrived(*order.rectGoal, here);
    if (const auto& ring = order.ringGoal)
        return isAtRing(here, {ring->centreX, ring->centreZ}, ring->outerCellsSq, ring->innerRadius);
    if (const auto& area = order.goalArea) {
        if (area->parkSet)
            return std::abs(here.x - area->parkCellX) <= 1 && std::abs(here.z - area->parkCellZ) <= 1;
        if (area->ringSet)
            return isAtRing(here, {area->cellX, area->cellZ}, area->outerCellsSq, area->innerRadius);
    }
    const Cell goal = order.goalSnapped ? cellOf(unit, order.snappedGoalX, order.snappedGoalZ)
                                        : cellOf(unit, order.x, order.z);
    const std::int64_t radius = (std::int64_t{order.arrivalRadius} + 4) / cellSize;
    return cellsSq(here, goal) <= radius * radius;
}

bool plainFlightPatrol(const Unit& unit) {
    return unit.type && unit.type->canFly && !unit.orders.empty() && isFlight(unit.orders.front());
}

std::uint32_t retailOrderFlags(const World& world, const Unit& unit, const Order& o) {
    const std::uint32_t own = o.missionFlags;
    if (o.suppress) return own | mission_flag::suppress;
    if (o.airSuppress != air_suppress::none)
        return own |
               (o.airSuppress == air_suppress::bombs ? mission_flag::bombsPoint : mission_flag::strafesPoint);
    if (o.seekPoint || o.seekWard) return own | mission_flag::bombing;
    if (o.load) return own | mission_flag::load;
    if (o.unload || o.groundDrop) return own | mission_flag::unload;
    if (isFlying(*unit.type) && o.targetId != 0) {
        const Unit* target = world.unit(o.targetId);
        if (target && target->type) {
            const bool bombs = !o.guard && !target->type->canFly && unit.type->isBomber();
            return own | (bombs ? mission_flag::bombing : mission_flag::airAttack);
        }
    }
    if (retailGroundUnitMission(unit, o))
        return own | (o.guard ? mission_flag::groundGuard : mission_flag::groundAttack);
    return own;
}

std::uint32_t retailMissionFlags(const World& world, const Unit& unit) {
    if (!unit.orders.empty() && unit.orders.front().padLanding != pad_landing::none)
        return unit.orders.front().missionFlags;
    if (unit.flight.idleLanding) return unit.flight.idleLanding->flags;
    if (plainFlightPatrol(unit)) return unit.orders.front().missionFlags;
    if (unit.orders.empty()) return unit.missions.standbyActive ? unit.missions.standbyFlags : 0;

    const std::size_t index = currentIndex(unit);
    const Order& current = unit.orders[index];
    if (current.suppress) return retailOrderFlags(world, unit, current);
    if (current.suppressApproach && index + 1 < unit.orders.size() && unit.orders[index + 1].suppress)
        return retailOrderFlags(world, unit, unit.orders[index + 1]);
    if (retailGroundUnitMission(unit, current) || current.load || current.unload || current.groundDrop)
        return retailOrderFlags(world, unit, current);
    if (isFlying(*unit.type)) {
        const Order& front = unit.orders.front();
        const Unit* target = front.targetId != 0 && !front.load ? world.unit(front.targetId) : nullptr;
        const bool fights = front.airSuppress != air_suppress::none || front.seekPoint || front.seekWard ||
                            (target && target->type);
        return fights ? retailOrderFlags(world, unit, front) : 0;
    }
    const Order* mission = groundMissionOrder(unit, true);
    return mission ? mission->missionFlags : 0;
}

const ScriptedOrder* scriptedOrderOf(const World& world, const Order& order) {
    return order.scriptedIndex == 0 ? nullptr : &world.scripts.scriptedOrders[order.scriptedIndex - 1U];
}

ScriptedOrder* scriptedOrderOf(World& world, const Order& order) {
    return const_cast<ScriptedOrder*>(scriptedOrderOf(std::as_const(world), order));
}

void countTrained(World& world, const Unit& factory, const UnitType& type) {
    if (factory.orders.empty()) return;
    const Order& front = factory.orders.front();
    ScriptedOrder* const job = scriptedOrderOf(world, front);
    if (job && job->kind == ScriptedOrder::Kind::Train && job->unitType == &type &&
        front.missionA.stage != firstStage && job->count > 0)
        --job->count;
}

}  // namespace vh::sim
