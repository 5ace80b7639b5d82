#include "sim/orders/paths.h"

#include "sim/core/trig.h"
#include "sim/membership/kinds.h"
#include "sim/membership/membership.h"
#include "sim/orders/current_order.h"
#include "sim/orders/making_way.h"
#include "sim/orders/world_path_host.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <utility>

namespace vh::sim {

namespace {

// An area that the order gives counts more than its point; a rectangle more than a ring.
PathGoal goalOf(const Unit& unit, const Order* mission, Cell point) {
    const Order* const current = currentOrder(unit);
    if (current && current->rectGoal) return *current->rectGoal;
    if (mission && mission->goalArea) {
        const RetailParkState& area = *mission->goalArea;
        if (area.ringSet)
            return RetailRingGoal{area.cellX, area.cellZ, area.innerRadius, area.outerRadius,
                                  area.outerCellsSq};
    } else if (mission && mission->ringGoal) {
        return *mission->ringGoal;
    }
    const std::int32_t slack = (mission ? mission->arrivalRadius : 0) + 4;
    const std::int32_t cells = mission ? slack / cellSize : 0;
    return RetailPointGoal{point, slack, cells * cells};
}

}  // namespace

bool requestPath(World& world, Unit& unit, Fixed x, Fixed z, Standing standing) {
    if (nav::supports(world, unit)) {
        currentOf(unit).halted = false;  // Otherwise only the delivery of a route would do that.
        return false;
    }
    if (!world.terrain.navClassesReady || !unit.type || unit.type->canFly ||
        unit.type->maxVelocity <= Fixed() || unit.carrierId != 0)
        return false;
    const UnitType& type = *unit.type;
    const NavGrid& grid = navFor(world.terrain, &type);
    if (grid.empty()) return false;

    const Order* const mission = navigationMissionOrder(std::as_const(unit));
    if (mission && mission->goalSnapped) {
        x = mission->snappedGoalX;
        z = mission->snappedGoalZ;
    }
    if (mission && mission->rectGoal) {
        const RetailRectGoal& area = *mission->rectGoal;
        x = footprintCentre((area.x0 + area.x1) / 2, type.footprintX);
        z = footprintCentre(area.z1, type.footprintZ);
    }
    const CellRect from = footprintOf(type, unit.x, unit.z), to = footprintOf(type, x, z);
    PathService& service = world.movement.pathService;
    if (world.rules.pathfindingMode == PathfindingMode::Rirozo && from == to) {
        cancelPath(world, unit);
        return false;
    }

    PathRequest wish;
    wish.task = {.goal = goalOf(unit, mission, {to.x, to.z}),
                 .width = grid.width,
                 .height = grid.height,
                 .standing = standing,
                 .wholeWay = standing == Standing::GoRound && looksPastFriends(world, unit, x, z)};
    wish.targetX = x;
    wish.targetZ = z;
    wish.player = unit.owner;
    wish.orderKey = mission ? mission->pathSerial : 0;
    WorldPathHost host(world);
    service.request(host, unit.id, wish);
    return true;
}

bool requestWayBack(World& world, Unit& unit) {
    constexpr std::int64_t beyond = 5 * cellSize;
    const auto base = unit.orders.begin() + static_cast<std::ptrdiff_t>(currentIndex(unit));
    if (base == unit.orders.begin()) return false;
    const auto corner = std::find_if(unit.orders.begin(), base - 1, [&](const Order& leg) {
        return distanceSq(unit.x, unit.z, leg.x, leg.z) > beyond * beyond;
    });
    const NavGrid& grid = navFor(world.terrain, unit.type);
    const CellRect goal = footprintOf(*unit.type, corner->x, corner->z);
    PathRequest wish;
    wish.task = {.goal = RetailPointGoal{{goal.x, goal.z}},
                 .width = grid.width,
                 .height = grid.height,
                 .standing = Standing::Overlook,
                 .wholeWay = true};
    wish.targetX = corner->x;
    wish.targetZ = corner->z;
    wish.player = unit.owner;
    WorldPathHost host(world);
    world.movement.pathService.request(host, unit.id, wish);
    return true;
}

bool pathPending(const World& world, const Unit& unit) { return world.movement.pathService.waits(unit.id); }

void cancelPath(World& world, const Unit& unit) {
    WorldPathHost host(world);
    world.movement.pathService.cancel(host, unit.id);
    nav::cancel(world, unit.id);
}

RetailMissionState& pathMission(Order& order) {
    return order.load || order.groundDrop ? order.missionB : order.missionA;
}

std::pair<Fixed, Fixed> navigationPoint(const RetailRingGoal& ring, const Unit& unit) {
    const Fixed x = footprintCentre(ring.centreX, unit.type->footprintX),
                z = footprintCentre(ring.centreZ, unit.type->footprintZ);
    const Bam outwards = retailDirection((unit.x - x).raw(), (unit.z - z).raw());
    const std::int64_t radius = std::int64_t{(ring.innerRadius + ring.outerRadius) / 2} << 16;
    const auto along = [&](std::int32_t part) { return Fixed::fromRaw(saturate32((part * radius) >> 13)); };
    return {x + along(sinTable(outwards)), z + along(cosTable(outwards))};
}

void paths::prebuildGrades(World& world, const std::vector<const UnitType*>& types) {
    const bool navigated = world.rules.pathfindingMode == PathfindingMode::Rirozo;
    WorldPathHost host(world);
    for (const UnitType* const type : types)
        if (type && !type->canFly && type->maxVelocity > Fixed() && !(navigated && nav::isNavigable(*type)))
            host.planeFor(*type);
}

void paths::search(World& world) {
    PathService& service = world.movement.pathService;
    service.poolSize = EntitySlotTable::poolSize(world.rules.unitLimit);
    WorldPathHost host(world);
    service.tick(host);
}

void paths::drainOutcomeNotes(World& world) {
    for (const PathOutcomeNote& note : std::exchange(world.movement.pathService.outcomeNotes, {})) {
        Unit* const unit = world.unit(note.unit);
        Order* const mission = unit ? navigationMissionOrder(*unit) : nullptr;
        // The order may have been given up, or changed for another, since the search began.
        if (mission && mission->pathSerial == note.orderKey)
            pathMission(*mission).pending |= static_cast<std::uint32_t>(note.outcome);
    }
}

}  // namespace vh::sim
