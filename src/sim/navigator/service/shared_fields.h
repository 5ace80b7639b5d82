#pragma once

#include "sim/world/navigator/navigator_state.h"

namespace vh::sim {
class World;
}

namespace vh::sim::nav {

// Returns a field that another group has started within the last second, for the same seeds and under the
// same conditions, and that covers what the plan asks for. One that can be read already is preferred. Returns
// null when there is none.
const Field* sharedField(const World& world, const Group& group, const RoutePlan& plan);

}  // namespace vh::sim::nav
