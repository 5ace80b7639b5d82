#pragma once

#include "sim/world/navigator/navigator_state.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace vh::sim {
class World;
}

// What a large group can do about a crowded opening.
namespace vh::sim::nav {

// Members that are to leave their group and take another opening.
struct Split {
    std::int32_t group = 0;
    std::vector<std::int32_t> units;  // Ascending.
    ViaLoad load;
};

// Looks at the opening that most of the group heads for. When that is crowded, it picks the members for whom
// another would be quicker, and moves their load there.
std::optional<Split> allocateQueue(World& world, Group& group);

// Returns the loads that the group would have with a new field, or nothing when not all members have a route.
std::optional<std::vector<ViaLoad>> predictEntrants(World& world, const Group& group);

}  // namespace vh::sim::nav
