#pragma once

#include "bench/vhbench/played_ticks.h"

namespace vh::bench {

// Ten armies of tanks on open land, each of which is sent on as soon as it has arrived: the tick in which
// everybody moves. All that changes the World is a match set-up and commands in encoded bundles, as in a
// match over the net.
//
// Prints what a tick costs, once with plenty of work for the path searches, so that nearly all are in motion,
// and once with what a match has.
void runMarch(const Scene& march);

}  // namespace vh::bench
