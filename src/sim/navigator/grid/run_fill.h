#pragma once

#include "sim/world/navigator/basics.h"

#include <cstdint>
#include <vector>

namespace vh::sim::nav {

// One step of a flood that fills a run of a row at a time, which touches memory in order and keeps the stack
// short. It takes a cell off `waiting`, puts on one cell of every unfilled run above and below, and returns
// the run through the cell, which the caller must now fill. That is empty when it was filled meanwhile.
//
// Cells that touch only at a corner are not joined. No body can cut such a corner either.
template <class IsUnfilled>
Box nextRun(std::vector<Cell>& waiting, const Box& bounds, IsUnfilled&& isUnfilled) {
    const Cell cell = waiting.back();
    waiting.pop_back();
    if (!isUnfilled(cell)) return {};

    Box run{cell.x, cell.z, cell.x, cell.z};
    while (run.minX > bounds.minX && isUnfilled(Cell{run.minX - 1, cell.z})) --run.minX;
    while (run.maxX < bounds.maxX && isUnfilled(Cell{run.maxX + 1, cell.z})) ++run.maxX;
    for (const std::int32_t z : {cell.z - 1, cell.z + 1}) {
        if (z < bounds.minZ || z > bounds.maxZ) continue;
        bool inRun = false;
        for (std::int32_t x = run.minX; x <= run.maxX; ++x) {
            const bool unfilled = isUnfilled(Cell{x, z});
            if (unfilled && !inRun) waiting.push_back({x, z});
            inRun = unfilled;
        }
    }
    return run;
}

}  // namespace vh::sim::nav
