#pragma once

#include "sim/core/fixed.h"
#include "sim/world/navigator/step_records.h"

namespace vh::sim {
class World;
struct Unit;
}  // namespace vh::sim

namespace vh::sim::nav {

// Moves a unit that the navigator supports by one tick, at most at this speed. It registers the unit when its
// order is new, and ends the leg when the unit has arrived or gives up.
void stepUnit(World& world, Unit& unit, Fixed pace);

// Returns a name such as "hold_jam", for the reports of tests and benchmarks.
const char* whyName(Why why);

}  // namespace vh::sim::nav
