#pragma once

#include "sim/navigator/steering/lanes/route_probe.h"

#include <cstdint>

namespace vh::sim::nav {

// True when the member's route comes to a wall or a narrow place within 49 cells.
bool laneTrigger(RouteProbe& probe);

// For a member in a short passage with room for several, returns the cell straight ahead at its end, which
// keeps the member in its lane. Returns noCell anywhere else.
CellIndex passageLane(RouteProbe& probe);

// True when the unit stands before the door of one of its owner's factories, or within `margin` map units.
bool inExitLane(World& world, const Unit& unit, std::int32_t margin);

// Exchanges the member's place with that of a mate near by when their ways to them cross.
void laneUncross(World& world, const Unit& unit, Member& member);

}  // namespace vh::sim::nav
