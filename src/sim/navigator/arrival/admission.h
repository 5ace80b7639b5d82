#pragma once

#include "sim/navigator/arrival/claimant.h"

// A narrow passage takes one direction of traffic at a time.
namespace vh::sim::nav {

// True when the member has to wait in this tick before the passage that its route leads through. Otherwise it
// is admitted, if it is near one. `cell` is the unit's.
bool admissionHold(const Claimant& claimant, Cell cell);

// Counts who is in each passage, and turns it over to the other side when the flow has ended. A side that has
// waited for ten seconds stops further admissions. Call it once in every tick.
void admissionTick(World& world);

}  // namespace vh::sim::nav
