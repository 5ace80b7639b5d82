#pragma once

#include "sim/navigator/steering/mover.h"

namespace vh::sim::nav {

// Ends the leg and returns true when the mission is content with where the unit is, when the unit has stood
// for too long, or when it has no way to go. Otherwise it notes whether the unit has come nearer.
bool legIsOver(Mover& mover);

}  // namespace vh::sim::nav
