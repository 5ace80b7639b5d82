#pragma once

#include <cstdint>

// Areas in which a path search may end.
namespace vh::sim {

// The border of a rectangle of search cells, and a ring of them: areas that end a path search.
struct RetailRectGoal {
    std::int32_t x0 = 0, x1 = 0, z0 = 0, z1 = 0;  // inclusive
};
struct RetailRingGoal {
    std::int32_t centreX = 0, centreZ = 0;
    std::int32_t innerRadius = 0, outerRadius = 0;  // map units
    std::int32_t outerCellsSq = 0;
};

}  // namespace vh::sim
