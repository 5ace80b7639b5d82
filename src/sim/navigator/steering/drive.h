#pragma once

#include "sim/navigator/steering/motion.h"

namespace vh::sim::nav {

// Has the member drive straight at the aim for one tick. It slows down while it faces elsewhere. Afterwards
// the unit has moved, or it is held, or it has arrived.
void drive(Mover& mover, const Aim& aim);

}  // namespace vh::sim::nav
