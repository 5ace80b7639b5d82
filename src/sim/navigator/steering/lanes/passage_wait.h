#pragma once

#include "sim/navigator/steering/mover.h"

// A member's part in giving a narrow passage to one direction at a time.
namespace vh::sim::nav {

// Counts a member that finds itself in a busy passage as admitted, so that nobody is let in against it.
void notePassage(Mover& mover);

// Holds the member and returns true while the passage ahead belongs to the other side.
bool waitsAtPassage(Mover& mover);

}  // namespace vh::sim::nav
