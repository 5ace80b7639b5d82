#pragma once

#include "sim/core/cells.h"

#include <cstdint>
#include <span>
#include <vector>

namespace vh::sim::nav {

// Groups rectangles that overlap once each is grown by the margin, directly or through others. The clusters,
// and the rectangles in each, keep the order in which they came.
std::vector<std::vector<CellRect>> clusterRects(std::span<const CellRect> rects, std::int32_t margin);

}  // namespace vh::sim::nav
