#pragma once

#include "sim/navigator/steering/mover.h"

// The short ways that a member finishes before it looks at its route again. Each function returns true when
// it has driven the unit, and drops a manoeuvre that is done or has taken too long.
namespace vh::sim::nav {

bool followsPress(Mover& mover);
bool followsSteps(Mover& mover);
bool followsVia(Mover& mover);

enum class Pace : std::uint8_t { Careful, Brisk };
// Drives at the first cell of the member's `steps`.
void driveToNextStep(Mover& mover, Pace pace);

}  // namespace vh::sim::nav
