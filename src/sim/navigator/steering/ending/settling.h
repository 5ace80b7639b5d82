#pragma once

#include "sim/navigator/steering/mover.h"

namespace vh::sim::nav {

// Asked of a member that has got no nearer for a whole window. Returns true when it has reached the crowd at
// its goal and may stop where it is. One that has not looks for a better place, and is a little easier to
// satisfy each time, so that a crowd always comes to rest. `toTarget` is its distance from the command's
// target.
bool settleWindow(Mover& mover, std::int64_t toTarget);

}  // namespace vh::sim::nav
