#include "sim/planes/spatial.h"

#include "sim/planes/footprint.h"
#include "sim/types/unit_type.h"

namespace vh::sim::spatial {
namespace {

bool isOnMap(const Unit& unit) { return unit.type && unit.alive() && unit.carrierId == 0; }

std::size_t blockOf(const UnitGrid& grid, const Unit& unit) {
    const std::int32_t column = std::clamp(unit.x.floorInt() >> UnitGrid::blockShift, 0, grid.columns - 1);
    const std::int32_t row = std::clamp(unit.z.floorInt() >> UnitGrid::blockShift, 0, grid.rows - 1);
    return static_cast<std::size_t>(row * grid.columns + column);
}

}  // namespace

void rebuildUnitGrid(World& world) {
    UnitGrid& grid = world.movement.unitGrid;
    grid.columns = (world.terrain.mapWidth * 16 >> UnitGrid::blockShift) + 1;
    grid.rows = (world.terrain.mapHeight * 16 >> UnitGrid::blockShift) + 1;
    const auto& units = world.roster.units;

    // Count the units of each block, turn the counts into places, then fill in from behind: the places end up
    // at the first unit of each block, and the units in order.
    grid.first.assign(static_cast<std::size_t>(grid.columns * grid.rows) + 1, 0);
    for (const Unit& unit : units)
        if (isOnMap(unit)) ++grid.first[blockOf(grid, unit)];
    std::uint32_t total = 0;
    for (std::uint32_t& count : grid.first) count = total += count;
    grid.units.resize(total);
    for (std::size_t i = units.size(); i-- > 0;)
        if (isOnMap(units[i]))
            grid.units[--grid.first[blockOf(grid, units[i])]] = static_cast<std::int32_t>(i);
}

void rebuildOccupancy(World& world) {
    Movement& movement = world.movement;
    const std::int32_t columns = world.terrain.mapWidth, rows = world.terrain.mapHeight;
    const auto cells = static_cast<std::size_t>(columns * rows);
    if (movement.spatialCells.size() != cells) {
        movement.spatialCells.assign(cells, 0);
    } else {
        for (const std::uint64_t cell : movement.spatialTouched) movement.spatialCells[cell] = 0;
    }
    movement.spatialTouched.clear();
    movement.spatialColumns = columns;
    movement.spatialRows = rows;

    // Those that stand come last: a cell that two share belongs to the one that will not leave it by itself.
    for (const bool moving : {true, false})
        for (const Unit& unit : world.roster.units) {
            if (!isOnMap(unit) || unit.underConstruction || (unit.speed != Fixed()) != moving) continue;
            if (unit.type->canFly || unit.type->maxVelocity <= Fixed()) continue;
            eachCell(footprintOf(*unit.type, unit.x, unit.z), columns, rows, [&](std::size_t cell) {
                if (movement.spatialCells[cell] == 0) movement.spatialTouched.push_back(cell);
                movement.spatialCells[cell] = unit.id;
            });
        }
}

}  // namespace vh::sim::spatial
