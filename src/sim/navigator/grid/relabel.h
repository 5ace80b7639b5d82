#pragma once

#include "sim/world/navigator/ground.h"

#include <cstdint>
#include <vector>

namespace vh::sim::nav {

// Cells of a plane whose `fits` has just been written with another value.
struct FitChanges {
    std::vector<CellIndex> opened, closed;
    Box box;  // Around both.
};

// Brings labels and components in step with the changes, and returns the work. That follows the size of the
// change and not that of the map: cutting a yard off a continent costs as much as the yard is large.
std::uint64_t relabel(Plane& plane, const FitChanges& changes, FloodMarks& marks);

}  // namespace vh::sim::nav
