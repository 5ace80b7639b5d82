#include "sim/planes/placement.h"

#include "sim/planes/bodies.h"
#include "sim/planes/footing.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/spatial.h"
#include "sim/world/each_order.h"
#include "sim/world/order_facts.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace vh::sim {

bool siteOnMap(const Terrain& terrain, const UnitType& type, const CellRect& site) {
    const std::int32_t border = isStructure(type) ? 1 : 0;
    return site.x >= border && site.z >= border && site.x + site.width <= terrain.mapWidth - border &&
           site.z + site.height <= terrain.mapHeight - border;
}

bool yardSuitsGround(const Terrain& terrain, const UnitType& type, const CellRect& site) {
    HeightRange footing{255, 0}, yard{255, 0};
    everyYardCell(type, site, [&](char letter, Cell cell) {
        HeightRange& part = letter == 'C' || letter == 'Y' || letter == 'w' ? yard : footing;
        part = part | terrain.cellHeights[terrain.landNav.indexOf(cell)];
        return true;
    });

    const bool floats = footing.highest < footing.lowest;
    if (!floats && footing.highest - footing.lowest > type.landMaxSlope) return false;
    // A byte like all heights: where the sea is shallower than the waterline it wraps around, and only
    // minWaterDepth keeps the building off the land.
    const std::uint8_t level =
        floats ? static_cast<std::uint8_t>(terrain.seaLevel - type.waterline) : footing.lowest;
    return yard.highest <= level && footing.lowest >= terrain.seaLevel - type.landMaxWaterDepth &&
           std::max(yard.highest, footing.highest) <= terrain.seaLevel - type.minWaterDepth;
}

bool yardTerrainFits(const Terrain& terrain, const UnitType* type, float x, float z) {
    if (!type || terrain.heights.empty()) return false;
    const CellRect site = footprintOf(*type, Fixed::fromFloat(x), Fixed::fromFloat(z));
    return siteOnMap(terrain, *type, site) &&
           (type->yardMap.empty() || yardSuitsGround(terrain, *type, site));
}

namespace {

bool isOnMap(const Terrain& terrain, const CellRect& body) {
    return body.x >= 0 && body.z >= 0 && body.x + body.width < terrain.mapWidth &&
           body.z + body.height < terrain.mapHeight;
}

}  // namespace

bool isOffLimits(const Terrain& terrain, const CellRect& body) {
    bool offLimits = !isOnMap(terrain, body);
    if (!terrain.mapFeatureCells.empty())
        eachCell(body, terrain.mapWidth, terrain.mapHeight, [&](std::size_t cell) {
            offLimits = offLimits || terrain.mapFeatureCells[cell].code == cell_code::unplaceable;
        });
    return offLimits;
}

bool fitsYard(const Unit& factory, const CellRect& body) {
    return everyYardCell(*factory.type, footprintOf(factory), [&](char letter, Cell cell) {
        return !yardStands(letter, true) || !overlap(body, {cell.x, cell.z, 1, 1});
    });
}

bool mobilePlacement(const World& world, const UnitType& type, std::int32_t self, Cell first,
                     bool mobileBlockersOk) {
    const Terrain& terrain = world.terrain;
    const CellRect body{first.x, first.z, type.footprintX, type.footprintZ};
    if (!isOnMap(terrain, body)) return false;

    const NavLimits limits = footingOf(type);
    const SearchBodyRect bodies(world, body, self);
    for (std::int32_t z = body.z; z < body.z + body.height; ++z) {
        for (std::int32_t x = body.x; x < body.x + body.width; ++x) {
            if (!groundBears(terrain, limits, terrain.landNav.indexOf({x, z}))) return false;
            const Unit* const other = bodies.at({x, z});
            if (other && (!mobileBlockersOk || isStructure(*other->type))) return false;
        }
    }
    return true;
}

std::vector<ArrivingUnit> arrivalsNear(const World& world, Fixed x, Fixed z, std::int32_t reach) {
    const auto isNear = [&](Fixed a, Fixed b) {
        return std::abs(std::int64_t{a.raw()} - b.raw()) <= std::int64_t{reach} << 16;
    };
    std::vector<ArrivingUnit> found;
    eachCurrentOrder(world.roster.units, [&](const Unit& unit, const Order& order) {
        if (!unit.alive() || !unit.type || unit.underConstruction || !endsAtGoal(order)) return;
        const Fixed goalX = order.goalSnapped ? order.snappedGoalX : order.x,
                    goalZ = order.goalSnapped ? order.snappedGoalZ : order.z;
        if (isNear(goalX, x) && isNear(goalZ, z)) found.push_back({unit.type, goalX, goalZ});
    });
    return found;
}

std::int32_t clearOfDoor(const UnitType& type) {
    const std::int32_t size = std::clamp(std::max(type.footprintX, type.footprintZ), 1, 15);
    const std::int32_t run = type.canFly ? 0 : type.stepTicks <= 0 ? 16 : (50 / type.stepTicks + 1) * 16;
    return std::max(60, 8 * size + run + 28);
}

namespace {

bool isAlone(const World& world, const ExitSpot& spot, std::int32_t radius) {
    bool alone = true;
    spatial::forUnitsNear(world, Fixed::fromFloat(spot.x), Fixed::fromFloat(spot.z), radius,
                          [&](std::size_t position) {
                              const Unit& unit = world.roster.units[position];
                              alone = !unit.alive() || !unit.type ||
                                      !isWithin(static_cast<float>(radius), spot.x, spot.z, unit.x, unit.z);
                              return alone;
                          });
    return alone;
}

}  // namespace

std::optional<ExitSpot> exitSpot(const World& world, const UnitType& type, float x, float z,
                                 std::int32_t leavingUnit) {
    const NavGrid& grid = navFor(world.terrain, &type);
    if (grid.empty()) return std::nullopt;
    constexpr std::int32_t widestRing = 12;
    const std::int32_t longest = std::max(type.footprintX, type.footprintZ), radius = 8 * longest + 10;
    const std::int32_t size = std::clamp(longest, 1, 15), half = size % 2 != 0 ? 8 : 0;
    const Cell from{firstCell(Fixed::fromFloat(x), size) + size / 2,
                    firstCell(Fixed::fromFloat(z), size) + size / 2};

    const Unit* const leaving = world.unit(leavingUnit);
    const auto away = static_cast<float>(clearOfDoor(type));
    constexpr std::int32_t goalsWithin = 256;
    std::vector<ArrivingUnit> arriving;
    if (leaving) arriving = arrivalsNear(world, Fixed::fromFloat(x), Fixed::fromFloat(z), goalsWithin);
    const auto bodyAt = [&](Cell middle) {
        return CellRect{middle.x - type.footprintX / 2, middle.z - type.footprintZ / 2, type.footprintX,
                        type.footprintZ};
    };
    CellRect searched = bodyAt({from.x - widestRing, from.z - widestRing});
    searched.width += 2 * widestRing;
    searched.height += 2 * widestRing;
    const SearchBodyRect bodies(world, searched, leavingUnit);

    const auto isFree = [&](Cell middle, const ExitSpot& spot) {
        if (!grid.fits(middle, size)) return false;
        if (leaving && std::abs(spot.x - leaving->x.toFloat()) < away &&
            std::abs(spot.z - leaving->z.toFloat()) < away)
            return false;
        for (const ArrivingUnit& other : arriving)
            if (isWithin(static_cast<float>(radius), spot.x, spot.z, other.x, other.z)) return false;
        const CellRect body = bodyAt(middle);
        for (Cell cell{0, body.z}; cell.z < body.z + body.height; ++cell.z)
            for (cell.x = body.x; cell.x < body.x + body.width; ++cell.x)
                if (bodies.at(cell)) return false;
        return isAlone(world, spot, radius);
    };
    for (std::int32_t ring = 0; ring <= widestRing; ++ring)
        for (std::int32_t row = from.z - ring; row <= from.z + ring; ++row) {
            const bool edge = ring == 0 || row == from.z - ring || row == from.z + ring;
            for (std::int32_t column = from.x - ring; column <= from.x + ring;
                 column += edge ? 1 : 2 * ring) {
                const ExitSpot spot{static_cast<float>(cellSize * column + half),
                                    static_cast<float>(cellSize * row + half)};
                if (isFree({column, row}, spot)) return spot;
            }
        }
    return std::nullopt;
}

}  // namespace vh::sim
