#pragma once

#include "sim/core/shared_array.h"

#include <cstdint>
#include <utility>
#include <vector>

namespace vh::sim {

struct Economy {
    SharedArray<std::uint8_t> metalPlane;  // what an extractor finds on each cell
    std::int32_t metalPlaneWidth = 0, metalPlaneHeight = 0;
    std::uint8_t defaultMetal = 0;
    std::vector<std::pair<float, float>> depositSpots;  // for the client and computer players
};

}  // namespace vh::sim
