#pragma once

#include "sim/navigator/steering/mover.h"

namespace vh::sim::nav {

// A field knows nothing of most bodies. This searches 12 cells round a stuck member for a way past those that
// will not move, to a cell that is clearly better by the field, or without one nearer to the goal. Those who
// have arrived of a large crowd stand broad, so its members search 24 cells. Returns true when the member's
// `steps` hold that way; it is held for this tick then.
bool localDetour(Mover& mover, const Field* field);

// The same for a member of a large crowd whose place lies behind those who have arrived. The field leads back
// to the middle of the crowd, so each of these ways has to end nearer to the place than it has ever been.
bool detourToPlace(Mover& mover);

// When thousands of groups ask for a field at once, the last wait for more than a minute. Meanwhile a member
// that cannot drive straight on gets from detour to detour. Returns true when it has found the next one.
bool gropesWithoutField(Mover& mover);

}  // namespace vh::sim::nav
