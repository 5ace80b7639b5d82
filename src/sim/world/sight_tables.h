#pragma once

#include "sim/world/sight_state.h"

namespace vh::sim {

// Returns discs with radii of 5 to 14 sight cells.
std::array<RetailVisMask, 10> retailDefaultVisMasks();
// Returns a disc with a radius of 15 to 28 sight cells, as doubled sight needs them.
const RetailVisMask& retailBigDisc(int radius);
// Returns the rays for a radius of 1 to 32 sight cells. Any other radius counts as the nearest of these.
const RaySet& retailRimRays(int radius);

}  // namespace vh::sim
