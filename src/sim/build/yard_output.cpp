/*
 * Decides what a unit does after a factory has made it: it may park in the surroundings, walk out
 * of the yard by legs round the corners, or, if its type is a feature, end as a unit. stepsTo is
 * the search that canLeaveYard and leaveByTheDoor share; the first asks just for a place off the
 * yard, the second for a free one well beyond it. parkProductionOutput tests what can be reached
 * before it adds a park order. leaveFactoryYard handles an idle unit that stands on a yard.
 */
#include "sim/build/production.h"
#include "sim/build/site_clearing.h"
#include "sim/combat/death.h"
#include "sim/core/trig.h"
#include "sim/flight/flight.h"
#include "sim/membership/membership.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/orders/queue.h"
#include "sim/planes/bodies.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"
#include "sim/planes/reachable.h"
#include "sim/planes/spatial.h"
#include "sim/world/order_facts.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <vector>

namespace vh::sim::build {
namespace {

// Whether there is anything to reach between two distances, in cells.
bool hasRing(const Reachable& reachable, const CellRect& from, std::int32_t inner, std::int32_t outer) {
    for (std::int32_t dz = -outer; dz <= outer; ++dz)
        for (std::int32_t dx = -outer; dx <= outer; ++dx) {
            // Squared distances spare the root: with inner 3, the offset (2, 2) gives 8 and is too
            // near, while (3, 0) gives 9 and counts.
            const std::int32_t away = dx * dx + dz * dz;
            if (away >= inner * inner && away <= outer * outer && reachable.has({from.x + dx, from.z + dz}))
                return true;
        }
    return false;
}

// In a pocket too small for the ring, the free place farthest from the factory has to do.
std::optional<Cell> farthestPlace(const World& world, const Unit& unit, const Unit& factory,
                                  const Reachable& reachable, std::int32_t outer) {
    const UnitType& type = *unit.type;
    // middle is where the unit's corner cell would be if it stood on the factory's centre, so
    // distances compare corner with corner.
    const CellRect from = footprintOf(type, unit.x, unit.z), yard = footprintOf(factory),
                   middle = footprintOf(type, factory.x, factory.z);
    std::optional<Cell> best;
    std::int32_t farthest = -1;
    for (std::int32_t z = from.z - outer; z <= from.z + outer; ++z)
        for (std::int32_t x = from.x - outer; x <= from.x + outer; ++x) {
            const auto square = [&](const CellRect& to) {
                return (x - to.x) * (x - to.x) + (z - to.z) * (z - to.z);
            };
            const CellRect body{x, z, type.footprintX, type.footprintZ};
            // A place that merely equals the best is skipped, so the first one met in rising z,
            // then x, is kept.
            if (square(from) > outer * outer || square(middle) <= farthest || overlap(body, yard) ||
                !reachable.has({x, z}) || !nobodyOn(world, body, unit.id))
                continue;
            best = Cell{x, z};
            farthest = square(middle);
        }
    return best;
}

// Returns the unit's places on the shortest way to one that will do, with its own: step by step and past
// whoever can make way. Empty when there is no way.
template <class Test>
std::vector<Cell> stepsTo(const World& world, const Unit& unit, Test&& willDo) {
    constexpr std::int32_t reach = 40, side = 2 * reach + 1;
    constexpr std::int32_t unseen = -1;
    constexpr Cell directions[] = {{0, 1}, {-1, 0}, {1, 0}, {0, -1}};
    const CellRect start = footprintOf(unit);
    // Places are numbered row by row over 81 by 81 cells, with the unit at 40 * 81 + 40 = 3280.
    // One cell in x adds 1 and one in z adds 81.
    std::vector<std::int32_t> cameFrom(std::size_t{side} * side, unseen);  // By place, as all these numbers.
    const auto cellAt = [&](std::int32_t place) {
        return Cell{start.x + place % side - reach, start.z + place / side - reach};
    };
    std::vector<std::int32_t> reached{reach * side + reach};
    cameFrom[static_cast<std::size_t>(reached.front())] = reached.front();
    // reached is the queue as well, read by index because push_back may move its storage. Places
    // are taken in order of their distance in steps, so the first that will do ends a shortest
    // way.
    for (std::size_t next = 0; next < reached.size(); ++next) {
        std::int32_t place = reached[next];
        const Cell here = cellAt(place);
        if (willDo(CellRect{here.x, here.z, start.width, start.height})) {
            std::vector<Cell> steps{here};
            while (place != reached.front()) {
                place = cameFrom[static_cast<std::size_t>(place)];
                steps.push_back(cellAt(place));
            }
            std::ranges::reverse(steps);
            return steps;
        }
        for (const Cell by : directions) {
            const Cell to{here.x + by.x, here.z + by.z};
            // This has to come before the index below: at the edge, place + 1 would land in the
            // next row, and a row too far would leave the vector.
            if (std::max(std::abs(to.x - start.x), std::abs(to.z - start.z)) > reach) continue;
            std::int32_t& from = cameFrom[static_cast<std::size_t>(place + by.z * side + by.x)];
            if (from != unseen || !mobilePlacement(world, *unit.type, unit.id, to, true)) continue;
            from = place;
            reached.push_back(place + by.z * side + by.x);
        }
    }
    return {};
}

}  // namespace

void parkProductionOutput(World& world, Unit& unit, const Unit& factory) {
    // Two statements fix the order of the draws, which a single expression would leave to the
    // compiler. Both are made before the flyers branch off, so flyers and walkers make the same
    // draws here.
    const std::int32_t some = world.gameRand(6);
    const std::int32_t more = world.gameRand(3);
    if (unit.type->canFly)
        return flight::queueFlyerPark(world, unit.id, factory.id,
                                      static_cast<std::uint32_t>(some + more + 6) * cellSize);

    const std::int32_t reach = (some + more + 3) * cellSize;
    const std::int32_t distance = reach + unit.type->footprintX * cellSize + halfDiagonal(*factory.type);
    const std::int32_t outer = 3 * distance / cellSize;
    const Reachable reachable(world, unit);
    // Where the reachable ground is known and has nothing in the ring, a plain move order replaces
    // the park order; if no place is left either, the unit gets no order here.
    if (reachable.isKnown() && !hasRing(reachable, footprintOf(unit), distance / cellSize, outer)) {
        const auto place = farthestPlace(world, unit, factory, reachable, outer);
        if (place)
            orders::order(world, unit.id, static_cast<float>(place->x * cellSize + unit.type->footprintX * 8),
                          static_cast<float>(place->z * cellSize + unit.type->footprintZ * 8), false);
        return;
    }
    Order order;
    order.base = order.groundMission = true;
    order.missionFlags = mission_flag::park;
    RetailParkState& area = order.goalArea.emplace();
    area.targetId = factory.id;
    area.reach = reach;
    if (world.navigator && isStructure(*factory.type)) {
        area.rirozoPark = true;
        area.laneHeading = retailDirection((unit.x - factory.x).raw(), (unit.z - factory.z).raw());
    }
    unit.orders.push_back(std::move(order));
}

bool canLeaveYard(const World& world, const Unit& unit, const Unit& factory) {
    const CellRect yard = footprintOf(factory);
    // An empty way means no; a unit already off the yard gets its own place back, which counts as
    // yes.
    return unit.type->canFly ||
           !stepsTo(world, unit, [&](const CellRect& body) { return !overlap(yard, body); }).empty();
}

void leaveByTheDoor(World& world, Unit& unit, const Unit& factory) {
    if (unit.type->canFly || unit.orders.empty() || currentIndex(unit) != 0 || nav::supports(world, unit))
        return;
    const Order& order = unit.orders.front();
    if (!isGroundWay(order, true) && !isAttack(order) && !order.guard) return;

    // Far enough for the next one to get past while this one waits for its route.
    const std::int32_t room = std::max(unit.type->footprintX, unit.type->footprintZ) + 2;
    const CellRect yard = footprintOf(factory);
    // For a unit of 2 by 3, room is 5 and a yard of 6 by 6 becomes a door area of 16 by 16.
    const CellRect door{yard.x - room, yard.z - room, yard.width + 2 * room, yard.height + 2 * room};
    const std::vector<Cell> steps = stepsTo(world, unit, [&](const CellRect& body) {
        return !overlap(door, body) && nobodyOn(world, body, unit.id);
    });
    std::vector<Order> legs;
    for (std::size_t i = 1; i < steps.size(); ++i) {
        // Straight runs shrink to their last cell: the steps (5, 5), (5, 6), (5, 7), (6, 7) leave
        // legs to (5, 7) and (6, 7).
        const bool goesOn = i + 1 < steps.size() &&
                            steps[i + 1].x - steps[i].x == steps[i].x - steps[i - 1].x &&
                            steps[i + 1].z - steps[i].z == steps[i].z - steps[i - 1].z;
        if (goesOn) continue;
        Order& corner = legs.emplace_back();
        corner.x = footprintCentre(steps[i].x, unit.type->footprintX);
        corner.z = footprintCentre(steps[i].z, unit.type->footprintZ);
    }
    if (legs.empty()) return;
    // order refers into unit.orders, so it is copied before replaceLeg works on them.
    legs.push_back(order);
    replaceLeg(unit, legs);
    unit.orders[currentIndex(unit) - 1].exitSet = true;
}

void leaveFactoryYard(World& world, std::int32_t id) {
    Unit* const unit = world.unit(id);
    if (!unit || !unit->alive() || !unit->type || unit->type->canFly || !unit->orders.empty() ||
        unit->carrierId != 0 || unit->factory.repeatType || unit->factory.childId != 0 ||
        !unit->factory.productionQueue.empty())
        return;
    constexpr std::int32_t reach = 256;
    const CellRect body = footprintOf(*unit);
    std::optional<CellRect> yard;
    spatial::forUnitsNear(world, unit->x, unit->z, reach, [&](std::size_t place) {
        const Unit& other = world.roster.units[place];
        if (!other.alive() || !other.type || !isStructure(*other.type) || !other.type->builder ||
            other.underConstruction)
            return true;
        const CellRect site = footprintOf(other);
        if (overlap(site, body)) yard = site;
        // The first yard found under the unit ends the search.
        return !yard;
    });
    if (!yard) return;
    const auto spot = pointOutside(
        world, *unit, {.rect = groundOf(*yard), .near = {unit->x.floorInt(), unit->z.floorInt()}});
    if (spot) orders::order(world, id, static_cast<float>(spot->x), static_cast<float>(spot->z), false);
}

Unit* finishAsFeature(World& world, std::int32_t id) {
    Unit* const unit = world.unit(id);
    if (!unit || !unit->type || !unit->type->isFeature || !unit->alive() || unit->underConstruction)
        return unit;
    unit->death.deathCause = death_cause::becameFeature;
    // Health and overkill are both zero, and the cause tells this end from others. The unit is
    // still returned, as it is when nothing applied; the result is null when world.unit finds
    // none.
    unit->health = unit->death.overkill = Fixed();
    return unit;
}

}  // namespace vh::sim::build
