#include "sim/planes/footprint.h"

#include "sim/search/nav_grid.h"

namespace vh::sim {

void blockFootprint(NavGrid& grid, const UnitType& type, float x, float z, bool blocked) {
    eachClosedRect(type, footprintOf(type, Fixed::fromFloat(x), Fixed::fromFloat(z)),
                   [&](const CellRect& cells) { grid.block(cells, blocked); });
}

}  // namespace vh::sim
