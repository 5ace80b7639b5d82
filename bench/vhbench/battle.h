#pragma once

#include "bench/vhbench/played_ticks.h"

namespace vh::bench {

// Ten armies of two teams, mixed like the squares of a chessboard, on a field that grows with them. Tanks
// fight their way into the army opposite, through lanes between the artillery, which fires from where it
// stands. Engineers drive with the tanks, repair and clear wrecks away.
//
// Prints what a tick costs, who is left, how many move and how much was shot.
void runBattle(const Scene& battle);

}  // namespace vh::bench
