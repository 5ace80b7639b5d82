#pragma once

#include "sim/world/navigator/plane.h"

#include <cstdint>

namespace vh::sim::nav {

// True when a body may go from a cell to its neighbour in one of the eight directions. It cuts no corners: a
// diagonal step needs the two cells beside it too. The cell itself is not tested.
inline bool step(const Plane& plane, Cell from, Cell by) {
    if (!plane.fitsAt(Cell{from.x + by.x, from.z + by.z})) return false;
    return by.x == 0 || by.z == 0 ||
           (plane.fitsAt(Cell{from.x + by.x, from.z}) && plane.fitsAt(Cell{from.x, from.z + by.z}));
}

// Returns the steps that `step` allows, with bit i for entry i of neighbourSteps.
inline std::uint8_t steps(const Plane& plane, Cell from) {
    unsigned set = 0;
    if (from.x > 0 && from.z > 0 && from.x + 1 < plane.width && from.z + 1 < plane.height) {
        const std::uint8_t* const here = plane.fits.data() + plane.indexOf(from);
        const std::uint8_t *const above = here - plane.width, *const below = here + plane.width;
        const unsigned east = here[1], west = here[-1], south = below[0], north = above[0];
        set = east | west << 1 | south << 2 | north << 3 | (east & south & below[1]) << 4 |
              (west & south & below[-1]) << 5 | (east & north & above[1]) << 6 |
              (west & north & above[-1]) << 7;
    } else {
        for (std::size_t i = 0; i < neighbourSteps.size(); ++i)
            set |= unsigned{step(plane, from, neighbourSteps[i])} << i;
    }
    return static_cast<std::uint8_t>(set);
}

}  // namespace vh::sim::nav
