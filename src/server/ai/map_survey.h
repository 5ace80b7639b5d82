#pragma once

#include "server/ai/coarse_grid.h"

#include <cstdint>
#include <vector>

namespace vh::ai {

// What no match changes about its map. It is found once, and all brains of the match share it.
struct MapSurvey {
    static constexpr std::int32_t noGrid = -1;

    std::vector<sim::Cell> oreCells;  // Richer or poorer than the bare ground, row by row.
    std::vector<sim::Cell> ventCells;
    std::optional<std::int32_t> deepestWater;  // Unknown for a World without heights.
    std::vector<CoarseGrid> coarseGrids;
    std::vector<std::int32_t>
        coarseGridOfType;  // By UnitType::index; types that do not drive or swim have none.
};

}  // namespace vh::ai
