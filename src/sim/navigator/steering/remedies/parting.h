#pragma once

#include "sim/navigator/steering/mover.h"

// A member that has been held for a while asks those in its way to move. Each function returns true when some
// will, and changes nothing otherwise.
namespace vh::sim::nav {

// Asks the arrived units on the blocked cell, or failing that on another neighbour that is nearer to the
// goal.
bool yieldLane(Mover& mover, Cell blocked);

// Asks a short queue of idle allies to step sideways out of the member's lane, or out of the lane beside it.
bool partLane(Mover& mover, Cell blocked);

// Asks the held mates on the cell that the member has claimed before a narrow passage to clear it, if they
// have further to go than it.
bool giveWay(Mover& mover);

}  // namespace vh::sim::nav
