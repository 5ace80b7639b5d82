#pragma once

#include "bench/vhbench/played_ticks.h"

namespace vh::bench {

// Ten armies of two teams, mixed like the squares of a chessboard. Half of the units fight their way into the
// next army, the others fire from where they stand, and engineers between them repair and clear wrecks away.
//
// Prints what a tick costs, who is left and how much was shot.
void runBattle(const Scene& battle);

}  // namespace vh::bench
