#pragma once

#include "sim/world/navigator/point.h"

#include <cstdint>
#include <span>
#include <vector>

namespace vh::sim {
class World;
}

namespace vh::sim::nav {

// Lays out a small crowd of mixed speeds in rows across its approach, the fastest in front, so that those who
// arrive first stand in nobody's way. It goes by the point's centre, scale and spread.
//
// Writes the point's `layout`, ascending by unit id, widens its spread to hold that, and returns the members
// in the order in which they are to get their cells. Returns none, and changes nothing, for a crowd of one
// speed or of more than 48, and where the ground does not suit rows.
std::vector<std::int32_t> arrivalLayout(World& world, Point& point, std::span<const std::int32_t> units);

}  // namespace vh::sim::nav
