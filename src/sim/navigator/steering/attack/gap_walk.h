#pragma once

#include "sim/navigator/arrival/claimant.h"

#include <vector>

// An attacker that stops to fire in a gap plugs it for all behind. It walks on to a place beyond, if there is
// one from which it can fire too.
namespace vh::sim::nav {

// True when the ground one footprint round the cell is open on two sides that walls keep apart.
bool standsInGap(const Plane& plane, Cell cell);

// Returns the steps to the farthest place within ten cells from which the attacker can fire at the target and
// to which none of the mates that crowd behind it can get. It is empty when there is no such place.
std::vector<CellIndex> walkOutOfGap(const Claimant& claimant, const Unit& target);

}  // namespace vh::sim::nav
