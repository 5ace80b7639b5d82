#pragma once

#include "sim/navigator/steering/mover.h"

// What a member makes of units that have already come to rest.
namespace vh::sim::nav {

// True when a member without a place of its own is stuck within a footprint of its goal, somebody stands on
// that, and it touches an idle unit of its owner.
bool contactArrival(const Mover& mover);

// True when a unit that was sent to about the same unreachable place has stopped close by and nearer to the
// goal.
bool approachSettled(const Mover& mover);

// True when the member's footprint would cover a body on this cell that will not move on by itself.
bool blockedBySettled(const Mover& mover, Cell cell);

}  // namespace vh::sim::nav
