#pragma once

#include "sim/navigator/steering/motion.h"

namespace vh::sim::nav {

// Has the member drive straight at the aim for one tick. It slows down while it faces elsewhere. Afterwards
// the unit has moved, or it is held, or it has arrived.
void drive(Mover& mover, const Aim& aim);

// A member that has found its aim keeps it while it drives on within its cell: a full step every few ticks
// notices what else may change that.
void keepAim(Mover& mover, const Aim& aim);
// Drives on to the kept aim. Returns false, and changes nothing, when the member has to look for a new one.
bool drivesOn(Mover& mover);

}  // namespace vh::sim::nav
