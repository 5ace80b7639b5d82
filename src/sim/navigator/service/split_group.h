#pragma once

#include "sim/navigator/service/queues.h"

namespace vh::sim::nav {

// Moves the listed members into a new group with the same goal. It drives on the old field until it has one
// of its own, which the tolls lead through the split's opening. Nothing happens when the list holds none or
// all of the members.
void splitGroup(World& world, const Split& split);

}  // namespace vh::sim::nav
