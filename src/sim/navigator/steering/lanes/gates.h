#pragma once

#include "sim/navigator/steering/lanes/route_probe.h"

// Before a gate, or a turn between two narrow corridors, a member commits to one lane, so that its crowd goes
// through side by side and not in a single file.
namespace vh::sim::nav {

// Makes, keeps, moves on or ends the member's commitment. Returns the cell to steer at in this tick, or
// noCell.
CellIndex gateAim(RouteProbe& probe);

}  // namespace vh::sim::nav
