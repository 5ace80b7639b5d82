#pragma once

#include "sim/world/navigator/ground.h"

#include <vector>

namespace vh::sim {
class World;
}

namespace vh::sim::nav {

// What one synchronisation did, by the index of the plane.
using PlaneChanges = std::vector<std::vector<StaticChange>>;

// Begins a new static epoch and marks the fields that reach to a change. A group whose field was cut asks for
// a new one at once. One whose way may have become shorter drives on, and is served when there is time.
void staticChanged(World& world, const PlaneChanges& changes);

}  // namespace vh::sim::nav
