#pragma once

#include "sim/world/navigator/navigator_state.h"

#include <cstdint>

namespace vh::sim {
class World;
}

// How many fields there may be, and how much memory they may take. Any plane gives the size of the map.
namespace vh::sim::nav {

std::uint64_t fieldByteLimit(const Tuning& tuning, const Plane& plane);
// True when the fields take more than half of that.
bool memoryIsScarce(const Navigator& nav, const Plane& plane);

// Takes the fields from groups that have had them for ten seconds, oldest first, until one more of this mode
// and size fits. Returns false when it does not. Groups that still move ask for a new field.
bool makeRoom(World& world, const Plane& plane, FieldMode mode, std::uint64_t bytes);

}  // namespace vh::sim::nav
