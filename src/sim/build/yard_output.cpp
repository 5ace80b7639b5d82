#include "sim/build/production.h"
#include "sim/build/site_clearing.h"
#include "sim/combat/death.h"
#include "sim/core/trig.h"
#include "sim/flight/flight.h"
#include "sim/orders/entry.h"
#include "sim/planes/bodies.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"
#include "sim/planes/reachable.h"
#include "sim/planes/spatial.h"
#include "sim/world/world.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace vh::sim::build {
namespace {

// Whether there is anything to reach between two distances, in cells.
bool hasRing(const Reachable& reachable, const CellRect& from, std::int32_t inner, std::int32_t outer) {
    for (std::int32_t dz = -outer; dz <= outer; ++dz)
        for (std::int32_t dx = -outer; dx <= outer; ++dx) {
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
            if (square(from) > outer * outer || square(middle) <= farthest || overlap(body, yard) ||
                !reachable.has({x, z}) || !nobodyOn(world, body, unit.id))
                continue;
            best = Cell{x, z};
            farthest = square(middle);
        }
    return best;
}

}  // namespace

void parkProductionOutput(World& world, Unit& unit, const Unit& factory) {
    const std::int32_t some = world.gameRand(6);
    const std::int32_t more = world.gameRand(3);
    if (unit.type->canFly)
        return flight::queueFlyerPark(world, unit.id, factory.id,
                                      static_cast<std::uint32_t>(some + more + 6) * cellSize);

    const std::int32_t reach = (some + more + 3) * cellSize;
    const std::int32_t distance = reach + unit.type->footprintX * cellSize + halfDiagonal(*factory.type);
    const std::int32_t outer = 3 * distance / cellSize;
    const Reachable reachable(world, unit);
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
    if (unit.type->canFly) return true;
    const CellRect yard = footprintOf(factory), body = footprintOf(unit);
    std::vector<Cell> reached{{body.x, body.z}};
    for (std::size_t next = 0; next < reached.size(); ++next) {
        const auto [x, z] = reached[next];
        if (!overlap(yard, {x, z, body.width, body.height})) return true;
        for (const Cell beside : {Cell{x, z + 1}, Cell{x - 1, z}, Cell{x + 1, z}, Cell{x, z - 1}})
            if (std::ranges::find(reached, beside) == reached.end() &&
                mobilePlacement(world, *unit.type, unit.id, beside, true))
                reached.push_back(beside);
    }
    return false;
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
    unit->health = unit->death.overkill = Fixed();
    return unit;
}

}  // namespace vh::sim::build
