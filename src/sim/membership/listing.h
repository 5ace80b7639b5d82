#pragma once

#include "sim/world/navigator/navigator_state.h"

#include <cstdint>

namespace vh::sim {
class World;
}

// The lists by which the field service and the notices of a changed map find groups without a search.
namespace vh::sim::nav {

// Files the group anew. Call it after every change of `field`, `nextField`, `refreshWanted`, `serveStamp`,
// `listedSerial` or `fieldTick`.
void listGroup(World& world, Group& group);
// Takes a group without members out of all lists, gives up its fields and erases it.
void eraseGroup(World& world, Group& group);
// Lets no newcomer join the group any more.
void closeGroup(Navigator& nav, const Group& group);

// Notes that cells of a plane have opened in the present epoch.
void logImprovement(Navigator& nav, std::int32_t plane, const Box& cells);
// Asks for a new field, because the way through cells that have opened may be shorter.
void promoteImprovement(World& world, Group& group);

}  // namespace vh::sim::nav
