#pragma once

#include "sim/navigator/steering/mover.h"

// A member that was held in its last step is held in the next one too, unless somebody has come or gone
// beside it, its way has changed or one of its clocks is due. In a jam that spares most steps.
namespace vh::sim::nav {

// Stops the unit and returns true when it skips this step.
bool rests(Mover& mover);

// Does the same for a member that stands and waits for its field.
bool awaitsField(Mover& mover);

}  // namespace vh::sim::nav
