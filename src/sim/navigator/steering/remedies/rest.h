#pragma once

#include "sim/navigator/steering/mover.h"

// A member that has been held for two seconds skips steps while nothing round it changes. In a jam that is
// most of them.
namespace vh::sim::nav {

// Stops the unit and returns true when it skips this step.
bool rests(Mover& mover);

// True in the ticks in which one of the member's clocks makes a step do something new.
bool restDue(const Member& member, Tick now);

}  // namespace vh::sim::nav
