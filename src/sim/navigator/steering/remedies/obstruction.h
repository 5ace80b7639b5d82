#pragma once

#include "sim/navigator/arrival/claimant.h"

// Two questions that a blocked member asks.
namespace vh::sim::nav {

// True when its footprint at the cell would cover a member of another command that has been held for two
// seconds.
bool blockedByJam(const Claimant& claimant, Cell cell);

// True when an attacker has to walk on although it is blocked, because it has no line of fire from here.
bool shadowWalk(const Claimant& claimant);

}  // namespace vh::sim::nav
