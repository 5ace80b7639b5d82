#pragma once

#include "sim/world/world_state.h"

namespace vh::sim {

class World;

// Who finds the units' ways. Fixed once the match has begun: throws std::logic_error for another mode then.
void setPathfindingMode(World& world, PathfindingMode mode);

}  // namespace vh::sim
