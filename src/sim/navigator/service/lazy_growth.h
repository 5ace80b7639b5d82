#pragma once

#include "sim/world/navigator/navigator_state.h"

#include <cstdint>

namespace vh::sim {
class World;
}

// A field grows from the goal towards its members. For a few units that is soon far enough, and the rest of
// the window is left until somebody asks for it.
namespace vh::sim::nav {

// True when the group needs all of its current field: it chases a unit, or is a crowd that will spread.
bool wantsWholeField(const Navigator& nav, const Group& group, const Field& field);

// Grows the field until it is final wherever it has been asked for and, the first time, round the group's
// members and their places. That makes it usable. Returns the work done.
std::uint64_t growAsNeeded(World& world, Group& group, Field& field, std::uint64_t allowance);

}  // namespace vh::sim::nav
