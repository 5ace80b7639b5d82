#include "sim/planes/air_grid.h"

#include "sim/core/require.h"
#include "sim/planes/bodies.h"
#include "sim/planes/footprint.h"
#include "sim/planes/landing_stage.h"
#include "sim/planes/placement.h"
#include "sim/planes/search_grades.h"
#include "sim/planes/spatial.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <tuple>
#include <utility>

namespace vh::sim::air_grid {
namespace {

constexpr std::int16_t nowhere = -9999;

bool isUp(const Unit& unit) {
    return unit.alive() && unit.health > Fixed() && unit.flightState == flight_state::airborne &&
           unit.carrierId == 0;
}

CellRect stampedCells(const Unit& unit) {
    return {unit.flight.airCellX, unit.flight.airCellZ, unit.type->footprintX, unit.type->footprintZ};
}

void fitToMap(World& world) {
    RetailAirOccupancy& air = world.movement.airCells;
    const Terrain& terrain = world.terrain;
    if (air.width == terrain.mapWidth && air.height == terrain.mapHeight) return;
    air.width = terrain.mapWidth;
    air.height = terrain.mapHeight;
    air.cells.assign(terrain.heights.size(), 0);
    air.waiting.clear();
    for (Unit& unit : world.roster.units) {
        unit.flight.airCellX = unit.flight.airCellZ = nowhere;
        unit.flight.airContested = unit.flight.airPartial = false;
    }
}

void claimCells(World& world, Unit& unit) {
    RetailAirOccupancy& air = world.movement.airCells;
    const CellRect cells = stampedCells(unit);
    unit.flight.airPartial = false;
    eachCell(cells, air.width, air.height, [&](std::size_t cell) {
        std::int32_t& holder = air.cells[cell];
        if (holder == 0) {
            holder = unit.id;
            return;
        }
        // So does a cell that it holds already. That costs a needless second try and nothing else.
        unit.flight.airPartial = true;
        Unit* const other = world.unit(holder);
        if (other && other->alive()) other->flight.airContested = true;
    });
    listBody(air.waiting, {unit.id, cells}, unit.flight.airPartial);
}

// Block by block, and within a block those first who came first into the match.
void handOn(World& world, const CellRect& freed) {
    std::vector<LooseBody> waiting;
    for (const LooseBody& body : world.movement.airCells.waiting)
        if (overlap(body.cells, freed)) waiting.push_back(body);
    std::ranges::sort(waiting, {}, [](const LooseBody& body) {
        return std::tuple(body.cells.x >> 3, body.cells.z >> 3, body.id);
    });
    for (const LooseBody& body : waiting) {
        Unit* const unit = world.unit(body.id);
        require(unit, "a unit that is gone waits for a cell of the air");
        if (unit->alive()) claimCells(world, *unit);
    }
}

}  // namespace

void retireAirOccupant(World& world, Unit& unit) {
    if (unit.flight.airCellX == nowhere) return;
    RetailAirOccupancy& air = world.movement.airCells;
    const CellRect cells = stampedCells(unit);
    eachCell(cells, air.width, air.height, [&](std::size_t cell) {
        if (air.cells[cell] == unit.id) air.cells[cell] = 0;
    });
    listBody(air.waiting, {unit.id, cells}, false);
    unit.flight.airCellX = unit.flight.airCellZ = nowhere;
    unit.flight.airPartial = false;
    if (std::exchange(unit.flight.airContested, false)) handOn(world, cells);
}

void stampAirOccupant(World& world, Unit& unit) {
    if (!unit.type || !unit.type->canFly) return;
    fitToMap(world);
    const RetailAirOccupancy& air = world.movement.airCells;
    const CellRect cells = footprintOf(unit);
    // The last row and column of the map can be flown over, but not held.
    const bool holds = isUp(unit) && cells.x >= 0 && cells.z >= 0 && cells.x + cells.width < air.width &&
                       cells.z + cells.height < air.height;
    if (holds && cells == stampedCells(unit)) return;
    retireAirOccupant(world, unit);
    if (!holds) return;
    unit.flight.airCellX = static_cast<std::int16_t>(cells.x);
    unit.flight.airCellZ = static_cast<std::int16_t>(cells.z);
    claimCells(world, unit);
}

void updateAirOccupancy(World& world) {
    fitToMap(world);
    syncUnitLists(world);
    for (const std::int32_t id : world.roster.flyerIds)
        if (Unit* const unit = world.unit(id); unit && !unit->alive()) retireAirOccupant(world, *unit);
}

namespace {

bool isExplored(const World& world, const Unit& unit, const CellRect& cells) {
    const auto& explored = world.sight.exploredPlane;
    if (explored.empty()) return true;
    // The cell under the middle of a square body; long ones are judged by a neighbour.
    const std::int32_t middle = cells.width / 4;
    const auto at = static_cast<std::size_t>((cells.z / 2 + middle) * (world.terrain.mapWidth / 2) +
                                             cells.x / 2 + middle);
    return at < explored.size() && (explored[at] >> unit.owner & 1) != 0;
}

// True when a mobile unit stands on the cells, or a flyer is coming down on them.
bool isSpokenFor(const World& world, const Unit& unit, const CellRect& cells, Fixed x, Fixed z) {
    constexpr std::int32_t widestBody = 32;  // cells
    bool taken = false;
    spatial::forUnitsNear(world, x, z, 8 * (widestBody + std::max(cells.width, cells.height)),
                          [&](std::size_t place) {
                              const Unit& other = world.roster.units[place];
                              if (&other == &unit || !other.alive() || other.carrierId != 0 ||
                                  other.type->maxVelocity <= Fixed() || !overlap(footprintOf(other), cells))
                                  return true;
                              const auto& landing = other.flight.idleLanding;
                              taken = other.flightState == flight_state::onGround ||
                                      (landing && landing->state.stage == landing_stage::Descend);
                              return !taken;
                          });
    return taken;
}

// Units can drive through an open yard, so no body stands there. A flyer in it would shut the factory for
// good.
bool touchesYard(const World& world, const CellRect& cells, Fixed x, Fixed z) {
    constexpr std::int32_t widestBuilding = 64 * cellSize;
    bool touches = false;
    spatial::forUnitsNear(world, x, z, widestBuilding / 2 + 8 * std::max(cells.width, cells.height),
                          [&](std::size_t i) {
                              const Unit& unit = world.roster.units[i];
                              if (!isStructure(*unit.type) || unit.type->yardMap.empty()) return true;
                              const CellRect yard = footprintOf(unit);
                              if (!overlap(yard, cells)) return true;
                              everyYardCell(*unit.type, yard, [&](char, Cell cell) {
                                  touches = overlap(cells, {cell.x, cell.z, 1, 1});
                                  return !touches;
                              });
                              return !touches;
                          });
    return touches;
}

}  // namespace

bool flightLandingFree(const World& world, const Unit& unit, Fixed x, Fixed z) {
    const Terrain& terrain = world.terrain;
    const UnitType& type = *unit.type;
    const CellRect cells = footprintOf(type, x, z);
    if (cells.x < 0 || cells.z < 0 || cells.x + cells.width >= terrain.mapWidth ||
        cells.z + cells.height >= terrain.mapHeight)
        return false;
    if (world.navigator && isSpokenFor(world, unit, cells, x, z)) return false;
    if (!isExplored(world, unit, cells)) return true;

    const std::int32_t deepest = type.landMaxWaterDepth > 0 && !type.amphibious ? 0 : type.landMaxWaterDepth;
    const std::int32_t lowest = terrain.seaLevel - deepest, highest = terrain.seaLevel - type.minWaterDepth;
    const auto& flyers = world.movement.airCells.cells;
    const SearchBodyRect bodies(world, cells);
    for (std::int32_t row = cells.z; row < cells.z + cells.height; ++row)
        for (std::int32_t column = cells.x; column < cells.x + cells.width; ++column) {
            const std::size_t cell = terrain.landNav.indexOf({column, row});
            const HeightRange ground = terrain.cellHeights[cell];
            if (ground.lowest < lowest || ground.highest > highest ||
                ground.highest - ground.lowest > type.landMaxSlope || obstacleGrade(terrain, cell) != 7)
                return false;
            const Unit* const body = bodies.at({column, row});
            if (body && body != &unit) return false;
            if (cell < flyers.size() && flyers[cell] != 0 && flyers[cell] != unit.id) return false;
        }
    return !touchesYard(world, cells, x, z);
}

}  // namespace vh::sim::air_grid
