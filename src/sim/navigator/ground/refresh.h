#pragma once

#include "sim/world/navigator/ground.h"

#include <cstdint>
#include <span>
#include <vector>

namespace vh::sim {
class World;
}

namespace vh::sim::nav {

// Mends a built plane where structures or features have changed, and adds what that took to `work`. It
// returns a record for each neighbourhood in which passable cells came or went.
std::vector<StaticChange> refreshPlane(World& world, Plane& plane, std::span<const CellRect> changed,
                                       std::uint64_t& work);

}  // namespace vh::sim::nav
