#pragma once

#include "sim/world/navigator/group.h"

namespace vh::sim {
class World;
}

namespace vh::sim::nav {

// Lays a ring of places round the target of an attacking group and makes its firing places the group's seeds.
// Returns false and leaves the seeds alone when the group has fewer than two armed members, or when no place
// is in reach. The ring counts as `built` either way.
bool buildRing(World& world, Group& group);

}  // namespace vh::sim::nav
