#pragma once

#include "sim/navigator/steering/mover.h"

// What a member does when the ground under it, or under its goal, is no longer passable.
namespace vh::sim::nav {

// Returns true when the unit stands where its plane has no field, as in a yard that has closed, or where only
// a gap from corner to corner leads out. It then spends the step on getting out.
bool regainsPlane(Mover& mover);

// Moves a goal that has been built over to the nearest passable cell. Returns true when there is none and the
// unit has to register again, which leaves the mover without a member.
bool losesGoal(Mover& mover);

}  // namespace vh::sim::nav
