#pragma once

#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim {

namespace spatial {

void rebuildUnitGrid(World& world);

// Calls visit(position in the roster) for the units that may stand within `radius` map units: all that do,
// and some more. Blocks go row by row, units within a block in order of their ids. `visit` returns false to
// end.
template <class Visit>
void forUnitsNear(const World& world, Fixed x, Fixed z, std::int32_t radius, Visit&& visit) {
    constexpr std::int32_t driftSinceRebuild = 32;
    const UnitGrid& grid = world.movement.unitGrid;
    const std::int32_t reach = radius + driftSinceRebuild;
    const auto blockOf = [](Fixed at, std::int32_t offset, std::int32_t count) {
        return std::clamp((at.floorInt() + offset) >> UnitGrid::blockShift, 0, count - 1);
    };
    if (grid.columns == 0 || grid.rows == 0) return;
    const std::int32_t right = blockOf(x, reach, grid.columns), bottom = blockOf(z, reach, grid.rows);
    for (std::int32_t row = blockOf(z, -reach, grid.rows); row <= bottom; ++row)
        for (std::int32_t column = blockOf(x, -reach, grid.columns); column <= right; ++column) {
            const auto block = static_cast<std::size_t>(row * grid.columns + column);
            for (std::uint32_t i = grid.first[block]; i < grid.first[block + 1]; ++i)
                if (!visit(static_cast<std::size_t>(grid.units[i]))) return;
        }
}

}  // namespace spatial
}  // namespace vh::sim
