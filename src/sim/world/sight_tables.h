#pragma once

#include "sim/world/sight_state.h"

namespace vh::sim {

std::array<RetailVisMask, 10> retailDefaultVisMasks();  // discs of radius 5 to 14
const RetailVisMask& retailBigDisc(int radius);         // 15 to 28, for doubled sight
const RaySet& retailRimRays(int radius);                // 1 to 32; beyond that the nearest

}  // namespace vh::sim
