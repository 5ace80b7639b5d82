#pragma once

#include "sim/world/navigator/plane.h"

#include <cstdint>

// Labelling the components of a whole plane. They are numbered in the order of their first cells.
namespace vh::sim::nav {

// Takes all labels off and puts the plane's build into its last phase.
void startLabels(Plane& plane);

// Labels on until the budget is spent, or until all is done and the build is idle. It returns the work, which
// is 1 for each cell looked at and 4 for each labelled, and may exceed the budget by one row.
std::uint64_t advanceLabels(Plane& plane, std::uint64_t budget);

// Does both at once.
void labelPlane(Plane& plane);

}  // namespace vh::sim::nav
