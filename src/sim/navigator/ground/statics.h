#pragma once

#include "sim/core/cells.h"

namespace vh::sim {
class World;
struct Unit;
}  // namespace vh::sim

namespace vh::sim::nav {

// Finds the structures and features that have changed since the last call, mends the planes around them, and
// tells the groups whose fields they touch.
void syncStatic(World& world);

// For tests. Both synchronise first, and build the plane of the unit's type when there is none.

// True when the plane lets the unit stand with its low corner on the cell.
bool staticLegal(World& world, const Unit& unit, Cell cell);
// True when the plane, with all the changes that were mended into it, equals one that is built from nothing.
bool planeMatchesRebuild(World& world, const Unit& unit);

}  // namespace vh::sim::nav
