#pragma once

#include "sim/world/navigator/navigator_state.h"

#include <cstdint>

namespace vh::sim {
class World;
}

namespace vh::sim::nav {

// Narrows a large window down to the sectors that a small group will pass. Whenever that does not pay or does
// not work, the plan is for the whole window. It adds what it did to `work`.
RoutePlan planRoute(World& world, Group& group, const Box& window, std::uint64_t& work);

}  // namespace vh::sim::nav
