#pragma once

#include "sim/navigator/steering/motion.h"

// Steps into a neighbouring cell that take a member round another unit. Each sets the member's via cell.
// Those that return a stride have tested it, and the caller makes it in this tick.
namespace vh::sim::nav {

// Returns the stride towards the best free neighbour that is nearer to the goal by the aim's field.
std::optional<Vec> flowStep(const Drive& drive);

// Steps to the right when the unit on the blocked cell is bound the opposite way and both have far to go.
void sidestep(Mover& mover, Cell blocked);

// Returns a stride that swerves from the cell which a mate ahead has reserved. Without this, a member at the
// edge of a stream would never get in.
std::optional<Vec> makeRoom(Mover& mover, Cell direction, std::int64_t speed);

}  // namespace vh::sim::nav
