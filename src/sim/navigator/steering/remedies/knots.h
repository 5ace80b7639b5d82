#pragma once

#include "sim/navigator/steering/mover.h"

namespace vh::sim::nav {

// Untangles allied members that have stood in each other's way for a long time: those on the wanted cell step
// aside, or the member itself does. Returns false, and changes nothing, when it is no such knot or nobody has
// room.
bool knotGiveWay(Mover& mover, Cell wanted);

}  // namespace vh::sim::nav
