#pragma once

#include "sim/navigator/steering/mover.h"

namespace vh::sim::nav {

// Holds a member whose step into `wanted` has failed; that may be noCell. One that has shown no life for long
// tries to untangle the knot that it is in, and at last gives up. It does so sooner when `allStale` says that
// nobody in its way will ever move.
void holdBlocked(Mover& mover, Why why, CellIndex wanted = noCell, bool allStale = false);

}  // namespace vh::sim::nav
