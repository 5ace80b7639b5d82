#pragma once

#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim {

namespace spatial {

void rebuildUnitGrid(World& world);

// Calls visit(index) for the entries of the grid in the blocks that a circle may touch, until it returns
// false.
template <class Visit>
void forEntriesNear(const UnitGrid& grid, Fixed x, Fixed z, std::int32_t radius, Visit&& visit) {
    constexpr std::int32_t driftSinceRebuild = 32;
    const std::int32_t reach = radius + driftSinceRebuild;
    const auto blockOf = [](Fixed at, std::int32_t offset, std::int32_t count) {
        return static_cast<std::size_t>(
            std::clamp((at.floorInt() + offset) >> UnitGrid::blockShift, 0, count - 1));
    };
    if (grid.columns == 0 || grid.rows == 0) return;
    const std::size_t left = blockOf(x, -reach, grid.columns), right = blockOf(x, reach, grid.columns);
    const std::size_t bottom = blockOf(z, reach, grid.rows);
    for (std::size_t row = blockOf(z, -reach, grid.rows); row <= bottom; ++row) {
        const std::uint32_t* const first = &grid.first[row * static_cast<std::size_t>(grid.columns)];
        for (std::size_t entry = first[left], end = first[right + 1]; entry < end; ++entry)
            if (!visit(entry)) return;
    }
}

// Calls visit(position in the roster) for the units that may stand within `radius` map units: all that do,
// and some more. Blocks go row by row, units within a block in order of their ids. `visit` returns false to
// end.
template <class Visit>
void forUnitsNear(const World& world, Fixed x, Fixed z, std::int32_t radius, Visit&& visit) {
    const UnitGrid& grid = world.movement.unitGrid;
    forEntriesNear(grid, x, z, radius,
                   [&](std::size_t entry) { return visit(static_cast<std::size_t>(grid.units[entry])); });
}

// Calls visit(position in the roster) for all such units that are among `wanted`. The records of the others
// are not touched, which is what a search in a crowd costs.
template <class Visit>
void forUnitsAmong(const World& world, const IdSet& wanted, Fixed x, Fixed z, std::int32_t radius,
                   Visit&& visit) {
    const UnitGrid& grid = world.movement.unitGrid;
    forEntriesNear(grid, x, z, radius, [&](std::size_t entry) {
        if (wanted.contains(grid.ids[entry])) visit(static_cast<std::size_t>(grid.units[entry]));
        return true;
    });
}

}  // namespace spatial
}  // namespace vh::sim
