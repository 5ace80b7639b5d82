#pragma once

#include "sim/core/fixed.h"
#include "sim/navigator/arrival/claimant.h"

namespace vh::sim::nav {

// Bends a straight course that would lead through somebody else's attack ring, as water flows round a pillar.
// Returns true and moves the aim to a point a little way along that flow, or false and leaves it alone.
bool ringBend(const Claimant& claimant, Fixed& aimX, Fixed& aimZ);

}  // namespace vh::sim::nav
