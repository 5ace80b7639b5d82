#pragma once

#include "sim/core/cells.h"

#include <cstdint>

namespace vh::sim {

// Height of the ground at a point, between the four corners of its cell; -1 off the map, whose last row and
// column have no further corners. `cornerHeight(cellX, cellZ)` reads the map. Whole map units only: what lies
// behind the point never counts.
template <class CornerHeight>
std::int32_t retailTerrainHeight(Fixed x, Fixed z, std::int32_t width, std::int32_t height,
                                 CornerHeight cornerHeight) {
    const std::int32_t cellX = x.raw() >> 20, cellZ = z.raw() >> 20;
    if (x < Fixed() || z < Fixed() || cellX + 1 >= width || cellZ + 1 >= height) return -1;
    const std::int32_t alongX = x.floorInt() & 15, alongZ = z.floorInt() & 15;
    const auto between = [](std::int32_t from, std::int32_t to, std::int32_t share) {
        return from + (to - from) * share / cellSize;
    };
    const std::int32_t north = between(cornerHeight(cellX, cellZ), cornerHeight(cellX + 1, cellZ), alongX);
    const std::int32_t south =
        between(cornerHeight(cellX, cellZ + 1), cornerHeight(cellX + 1, cellZ + 1), alongX);
    return between(north, south, alongZ);
}

}  // namespace vh::sim
