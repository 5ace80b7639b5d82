#pragma once

#include "sim/navigator/steering/mover.h"

// The beginning of a step: whether the unit takes one at all, and as which member.
namespace vh::sim::nav {

// Stops the unit and returns true while it makes way for another.
bool standsAside(World& world, Unit& unit);

// Returns the member for the unit's current order, for which it registers when that is new or when the map
// has changed under a member that had no way. Returns null while it waits to register, and when its leg is
// over.
Member* memberForOrder(World& world, Unit& unit);

void beginStep(Mover& mover);

}  // namespace vh::sim::nav
