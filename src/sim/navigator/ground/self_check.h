#pragma once

#include "sim/core/cells.h"

namespace vh::sim {
class World;
struct Unit;
}  // namespace vh::sim

// For tests. Both synchronise first, and build the plane of the unit's type when there is none.
namespace vh::sim::nav {

// True when the plane lets the unit stand with its low corner on the cell.
bool staticLegal(World& world, const Unit& unit, Cell cell);
// True when the plane, with all the changes that were mended into it, equals one that is built from nothing.
bool planeMatchesRebuild(World& world, const Unit& unit);

}  // namespace vh::sim::nav
