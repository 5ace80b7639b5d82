#pragma once

#include "sim/world/navigator/soft.h"

#include <cstdint>
#include <vector>

namespace vh::sim {
class World;
}

// The passes of the tick over bodies that stand.
namespace vh::sim::nav {

// Marks the flyers that are on the ground or have been asked to leave it, and unstamps those that have left.
void stampGrounded(World& world);

// Marks the ground units that are being built.
void stampSites(World& world);

// Forgets old block events and makes new ones, of the units that have just settled and of all that rest. It
// returns true when there are any, so that routes have to be checked against them.
bool makeBlockEvents(Soft& soft, Tick now);

}  // namespace vh::sim::nav
