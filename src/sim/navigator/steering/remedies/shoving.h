#pragma once

#include "sim/navigator/steering/mover.h"

// A crowd that presses on a gap can lock: a unit that is too large for the gap stands across it on its way to
// another, or two mates wedge each other in its mouth. Nobody there has room to step aside, and a swap gains
// nothing. The larger unit, and of two mates the lower id, then has the right of way, and the whole file that
// stands against it moves back by a cell.
namespace vh::sim::nav {

// Starts such a shove when the member, in order to enter the cell, waits for units that in turn wait for it.
// Returns false, and changes nothing, when it does not or when the crowd cannot give.
bool shovesThrough(Mover& mover, Cell wanted);

}  // namespace vh::sim::nav
