#pragma once

#include "sim/navigator/steering/mover.h"

// A member's own clocks start anew with every order, and whenever it has made way or registered again. In a
// jam that happens to somebody all the time, and all who wait for him take it for progress. A standstill is
// kept by unit and place, so only real movement ends it.
namespace vh::sim::nav {

// Notes that the member's step into `wanted` has failed; that may be noCell. Returns its standstill.
Standstill& noteStandstill(Mover& mover, CellIndex wanted);

// True when nothing has moved for the member for so long that its order has to end. Every order gets some
// time of its own, and a guard stays with its ward for good.
bool hasStoodInVain(const World& world, const Member& member);

// True when the unit was sent off by the same command as the member, or after the same target.
bool isMate(const Mover& mover, std::int32_t id);

// True for a member that is driving, or has just tried to. Any other is content where it stands, or has no
// way to go.
bool wantsToGoOn(const World& world, const Member& member);

}  // namespace vh::sim::nav
