#pragma once

#include "sim/navigator/steering/motion.h"

namespace vh::sim::nav {

// A member with far to go keeps to the right of oncoming traffic, and for ten seconds does not turn back into
// it. Returns true when it has driven the unit.
bool passAhead(Mover& mover, const Aim& aim);

// Returns the sectors of the pass marks in which a unit may be that is bound against this direction.
std::uint16_t passOpposed(Cell direction);

}  // namespace vh::sim::nav
