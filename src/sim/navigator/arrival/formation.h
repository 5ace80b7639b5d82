#pragma once

#include "sim/navigator/arrival/claimant.h"
#include "sim/world/navigator/point.h"

// A crowd arrives in the shape in which it set out, shrunk to a disc round its goal.
namespace vh::sim::nav {

// True for the point of a crowd that has been laid out. Its members are the formation members.
inline bool isFormation(const Point& point) { return point.laid && point.spread > 0; }

// Lays the member's point out when it is time, and gives the member its cell or queues it for one. Returns
// false when the member has nobody to form up with.
bool formationSlot(const Claimant& claimant);

}  // namespace vh::sim::nav
