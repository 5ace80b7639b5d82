#pragma once

#include "sim/navigator/steering/mover.h"

namespace vh::sim::nav {

// Chooses the point at which a member without a manoeuvre steers, and drives it there. That is its goal when
// the straight line is clear, else a cell down the field; in a large crowd it is the member's own lane.
void driveToGoal(Mover& mover);

// Returns the farthest of the next four cells down the field that the unit can reach in a straight line.
// Where the field ends it returns the neighbour that is nearest to the goal, or noCell.
CellIndex aimCell(Mover& mover);

}  // namespace vh::sim::nav
