#include "sim/planes/spatial.h"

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
    grid.columns = (world.terrain.mapWidth * cellSize >> UnitGrid::blockShift) + 1;
    grid.rows = (world.terrain.mapHeight * cellSize >> UnitGrid::blockShift) + 1;
    const auto& units = world.roster.units;

    // Count the units of each block, turn the counts into places, then fill in from behind: the places end up
    // at the first unit of each block, and the units in order.
    grid.first.assign(static_cast<std::size_t>(grid.columns * grid.rows) + 1, 0);
    for (const Unit& unit : units)
        if (isOnMap(unit)) ++grid.first[blockOf(grid, unit)];
    std::uint32_t total = 0;
    for (std::uint32_t& count : grid.first) count = total += count;
    grid.units.resize(total);
    grid.ids.resize(total);
    for (std::size_t i = units.size(); i-- > 0;) {
        if (!isOnMap(units[i])) continue;
        const std::uint32_t entry = --grid.first[blockOf(grid, units[i])];
        grid.units[entry] = static_cast<std::int32_t>(i);
        grid.ids[entry] = units[i].id;
    }
}

}  // namespace vh::sim::spatial
