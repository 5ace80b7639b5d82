#include "sim/orders/world_path_host.h"

#include "sim/core/trig.h"
#include "sim/orders/current_order.h"
#include "sim/orders/making_way.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/planes/bodies.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/placement.h"
#include "sim/planes/search_grades.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <tuple>
#include <utility>

namespace vh::sim {

namespace {

constexpr std::int32_t ticksBetweenSearches = 60;
constexpr int rough = 4;             // Lower grades are closed.
constexpr std::size_t maxLegs = 20;  // the unit asks again at the end of a longer way

// Without a way the unit halts. Either it has arrived, or its mission has to think of something else.
void stayHere(Unit& unit) {
    if (!unit.orders.empty()) currentOf(unit).halted = true;
    Order* const mission = navigationMissionOrder(unit);
    if (!mission) return;
    if (!groundMissionAccepts(unit, *mission)) pathMission(*mission).pending |= mission_event::pathFailed;
}

std::vector<Order> legsOf(Unit& unit, const PathRoute& route, Fixed targetX, Fixed targetZ) {
    Order& order = currentOf(unit);
    if (order.groundMission && !order.goalSnapped) {
        order.snappedGoalX = order.x;
        order.snappedGoalZ = order.z;
        order.goalSnapped = true;
    }

    const UnitType& type = *unit.type;
    const auto legTo = [](Fixed x, Fixed z) {
        Order leg;
        leg.x = x;
        leg.z = z;
        return leg;
    };
    const auto centreOf = [&](PathCell corner) {
        return std::pair{footprintCentre(corner.x, type.footprintX),
                         footprintCentre(corner.z, type.footprintZ)};
    };
    const std::size_t used = std::min(route.corners.size(), maxLegs);
    std::vector<Order> legs;
    for (std::size_t i = std::min<std::size_t>(1, used - 1); i < used; ++i)
        legs.push_back(std::apply(legTo, centreOf(route.corners[i])));
    if (used > 1) {
        std::tie(legs.front().segmentX, legs.front().segmentZ) = centreOf(route.corners.front());
        legs.front().segmentStarted = true;
    }

    // The last leg ends on the very point that was asked for, not on the middle of its cell, unless the order
    // wants whole cells.
    const CellRect goal = footprintOf(type, targetX, targetZ);
    const bool toTheGoal = used == route.corners.size() && !route.approximate &&
                           route.corners.back() == PathCell{goal.x, goal.z};
    const bool anywhere = order.rectGoal || order.ringGoal;
    if (toTheGoal) {
        if (!order.goalSnapped && !anywhere) {
            legs.back().x = targetX;
            legs.back().z = targetZ;
        }
    } else if (!anywhere && !order.groundMission && !order.load) {
        legs.push_back(legTo(targetX, targetZ));
    }
    return legs;
}

// The route leads back to one of the unit's own corners: it takes the place of the legs before that. False
// for a route to the goal.
bool rejoin(World& world, Unit& unit, const PathRoute& route, Fixed cornerX, Fixed cornerZ) {
    if (unit.orders.empty() || route.standing != Standing::Overlook || !route.wholeWay) return false;
    const auto base = unit.orders.begin() + static_cast<std::ptrdiff_t>(currentIndex(unit));
    const auto corner = std::find_if(unit.orders.begin(), base,
                                     [&](const Order& leg) { return leg.x == cornerX && leg.z == cornerZ; });
    base->halted = false;
    if (corner == base) return true;  // Friends have made room meanwhile, and it is past that corner.
    if (route.corners.empty()) {
        unit.lastSearchTick = 0;
        return requestPath(world, unit, base->x, base->z, Standing::Overlook);
    }
    std::vector<Order> legs;
    for (std::size_t i = 1; i + 1 < std::min(route.corners.size(), maxLegs); ++i) {
        Order& leg = legs.emplace_back(*corner);
        leg.x = footprintCentre(route.corners[i].x, unit.type->footprintX);
        leg.z = footprintCentre(route.corners[i].z, unit.type->footprintZ);
        leg.segmentStarted = false;
    }
    corner->segmentStarted = false;
    unit.orders.erase(unit.orders.begin(), corner);
    unit.orders.insert(unit.orders.begin(), std::make_move_iterator(legs.begin()),
                       std::make_move_iterator(legs.end()));
    return true;
}

// By how many map units the route is longer than the way on which the unit is: friends who stand in a gap
// close it to a search, and the next gap may be on the other side of the map. 0 when it is not on its way
// yet.
std::int64_t detourOf(const World& world, const Unit& unit, const PathRoute& route, Fixed targetX,
                      Fixed targetZ) {
    constexpr std::int64_t nearGoal = 24 * cellSize;
    if (route.corners.empty() || route.standing != Standing::GoRound || unit.orders.empty()) return 0;
    const std::size_t last = currentIndex(unit);
    const Order& aim = unit.orders[last];
    // Until its first route arrives it drives straight on, whatever lies there.
    const NavGrid& grid = navFor(world.terrain, unit.type);
    if (last == 0 &&
        !grid.losBetween(unit.x.toFloat(), unit.z.toFloat(), aim.x.toFloat(), aim.z.toFloat(), 0, 2))
        return 0;
    std::int64_t present = distanceBetween(aim.x, aim.z, targetX, targetZ), around = 0;
    if (present > nearGoal) return 0;  // It knows only the first part of a long way.
    Fixed x = unit.x, z = unit.z;
    for (std::size_t leg = 0; leg <= last; ++leg) {
        present += distanceBetween(x, z, unit.orders[leg].x, unit.orders[leg].z);
        x = unit.orders[leg].x;
        z = unit.orders[leg].z;
    }
    const auto at = [](std::int32_t cell) { return footprintCentre(cell, 1); };
    for (std::size_t i = 1; i < route.corners.size(); ++i) {
        const PathCell a = route.corners[i - 1], b = route.corners[i];
        around += distanceBetween(at(a.x), at(a.z), at(b.x), at(b.z));
    }
    return std::max<std::int64_t>(around - present, 0);
}

}  // namespace

WorldPathHost::WorldPathHost(World& w) : world(w) { aim(); }

std::span<const std::int32_t> WorldPathHost::seats(int player) const {
    return world.roster.entitySlots.slots(player);
}

bool WorldPathHost::admits(std::int32_t id) {
    Unit* const unit = world.unit(id);
    const auto now = static_cast<std::int32_t>(world.clock.tick);
    if (!unit || !unit->alive() || now < std::max(unit->lastSearchTick, 0) + ticksBetweenSearches)
        return false;
    unit->lastSearchTick = now;
    return true;
}

SearchGradePlane& WorldPathHost::planeFor(const UnitType& type) {
    Terrain& terrain = world.terrain;
    const NavGrid* const grid = &navFor(terrain, &type);
    std::vector<SearchGradePlane>& planes = terrain.searchPlanes;
    auto found = std::find_if(planes.begin(), planes.end(), [&](const SearchGradePlane& plane) {
        return plane.type->footprintX == type.footprintX && plane.type->footprintZ == type.footprintZ &&
               &navFor(terrain, plane.type) == grid;
    });
    if (found == planes.end()) {
        found = planes.emplace(planes.end());
        found->type = &type;
        buildSearchPlane(world, *found);
    }
    return *found;
}

PathStart WorldPathHost::prepare(std::int32_t id, Standing others) {
    const Unit& unit = *world.unit(id);
    SearchGradePlane& plane = planeFor(*unit.type);
    plane.standing = others;
    countBodies(plane, id);
    world.terrain.activeSearchPlane = static_cast<std::int32_t>(&plane - world.terrain.searchPlanes.data());
    aim();
    const CellRect body = footprintOf(unit);
    return {{body.x, body.z}, static_cast<Bam>(unit.heading + 0x8000)};
}

// Lifts the searching unit out of its own way, and lets those count that have come to rest since the last
// search on this plane.
void WorldPathHost::countBodies(SearchGradePlane& plane, std::int32_t id) {
    const std::uint32_t now = world.clock.tick;
    const std::uint32_t before =
        std::exchange(plane.countedBefore, now < settleTicks ? 0 : now - settleTicks);
    plane.excludedUnit = id;
    refreshSearchRect(world, plane, footprintOf(*world.unit(id)));
    if (plane.countedBefore == before) return;

    if (standing.empty())
        for (const Unit& unit : world.roster.units)
            if (isBody(unit) && unit.type->maxVelocity > Fixed())
                standing.push_back({unit.id, unit.motion.bodyMovedTick});
    for (const StandingBody& body : standing)
        if (body.movedTick >= before && body.movedTick < plane.countedBefore)
            countStandingBody(world, plane, *world.unit(body.unit));
}

void WorldPathHost::aim() {
    const Terrain& terrain = world.terrain;
    grades = nullptr;
    if (terrain.activeSearchPlane < 0) return;
    const SearchGradePlane& plane = terrain.searchPlanes[static_cast<std::size_t>(terrain.activeSearchPlane)];
    const Unit* const unit = world.unit(plane.excludedUnit);
    if (!unit) return;
    grades = plane.grades.data();
    overlooker = plane.standing == Standing::Overlook ? unit : nullptr;
    explored = world.sight.exploredPlane.data();
    viewer = static_cast<std::uint16_t>(1U << unit->owner);
    halfX = plane.type->footprintX / 4;
    halfZ = plane.type->footprintZ / 4;
}

int WorldPathHost::classOf(std::int32_t, PathCell cell) {
    const std::int32_t width = world.terrain.mapWidth, height = world.terrain.mapHeight;
    if (!grades || cell.x < 0 || cell.z < 0 || cell.x >= width || cell.z >= height) return 0;
    const std::int32_t x = cell.x / 2 + halfX, z = cell.z / 2 + halfZ;
    if (x >= width / 2 || z >= height / 2) return 0;
    // Nobody knows what stands on ground that the player has never seen.
    if ((explored[z * (width / 2) + x] & viewer) == 0) return 6;
    const int grade = grades[cell.z * width + cell.x];
    if (!overlooker || grade >= rough) return grade;
    constexpr int behindSomebody = 5;
    return isOpenPastFriends(world, *overlooker, cell) ? behindSomebody : 0;
}

void WorldPathHost::release(std::int32_t id) {
    const std::int32_t active = std::exchange(world.terrain.activeSearchPlane, -1);
    if (active < 0) return;
    SearchGradePlane& plane = world.terrain.searchPlanes[static_cast<std::size_t>(active)];
    plane.excludedUnit = 0;
    if (const Unit* const unit = world.unit(id)) refreshSearchRect(world, plane, footprintOf(*unit));
    aim();
}

void WorldPathHost::deliver(std::int32_t id, const PathRoute& route, Fixed targetX, Fixed targetZ) {
    Unit* const unit = world.unit(id);
    if (!unit || !unit->alive()) return;
    unit->motion.nextProbeTick = 0;
    if (rejoin(world, *unit, route, targetX, targetZ)) return;
    const std::int64_t detour = detourOf(world, *unit, route, targetX, targetZ);
    if (detour > 0 && prefersItsWay(world, *unit, targetX, targetZ, detour)) {
        currentOf(*unit).halted = currentOf(*unit).reached = false;
    } else if (!route.corners.empty()) {
        if (!unit->orders.empty()) replaceLeg(*unit, legsOf(*unit, route, targetX, targetZ));
    } else if (!waitsForFriends(world, *unit, route.standing, targetX, targetZ)) {
        stayHere(*unit);
    }
}

}  // namespace vh::sim
