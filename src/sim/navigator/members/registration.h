#pragma once

#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

// How a unit becomes a member. Registering erases the unit's old member, and with it perhaps its group and
// its point: find all three again afterwards.
namespace vh::sim::nav {

// Registers the unit for its current order, at once when its plane is ready and this tick's budget lasts.
// Otherwise the unit is pending until a later tick gets to it, and keeps any member that it has.
void requestRegister(World& world, Unit& unit);
// The same. Returns true when the unit is not pending afterwards.
bool registerNow(World& world, Unit& unit);
// Registers those that wait, in the order in which they asked.
void drainRegistrations(World& world);

// Makes the group's area at the member's target large enough for all who share its point.
void raiseAreaSize(const Navigator& nav, Group& group, const Member& member);

}  // namespace vh::sim::nav
