#pragma once

#include "sim/world/navigator/navigator_state.h"

#include <cstdint>

namespace vh::sim {
class World;
}

// How a group comes by a field. One that has a field already keeps driving on it until the next is complete.
namespace vh::sim::nav {

enum class StartMode : std::uint8_t { Any, OnlyShared };

struct Start {
    enum Outcome : std::uint8_t { Started, Adopted, NothingToShare, MemoryFull, TooDear };
    Outcome outcome = Started;
    std::uint64_t cost = 0;  // A ring or a plan costs work even when no field comes of it.
};

// Gives the group another group's field, or else a new one that has yet to grow. Call it when the group's
// plane is up to date.
Start startField(World& world, Group& group, StartMode mode, std::uint64_t budget);

// Call it for each group that holds a field which has become complete. When that is the group's next field,
// it takes the place of the current one.
void finishField(World& world, Group& group, const Field& field);

}  // namespace vh::sim::nav
