#pragma once

#include "sim/navigator/steering/lanes/route_probe.h"
#include "sim/navigator/steering/mover.h"

// A field leads everybody along the inner wall of a bend, in a single file. So each member of a crowd keeps
// its own distance from that wall, its ribbon offset, and steers at pivot cells that lie so far out.
namespace vh::sim::nav {

// Returns the member's pivot for the bend ahead, or noCell. It is worked out once in each cell.
CellIndex pivotAim(RouteProbe& probe);

// True while the member is in a bend that it shares with its crowd. One that it has passed is forgotten here.
bool isInBend(Mover& mover);
// True when the straight line to the goal would take the member inside its ribbon.
bool cutsBend(const Mover& mover);

}  // namespace vh::sim::nav
