#pragma once

#include "server/ai/turn.h"

namespace vh::ai {

// Finds the ground units that have stood for 20 seconds although their orders lead far away, and gives them
// waypoints round what is in the way. A detour that has not helped after three minutes is given up.
void taskDetours(Turn& turn);

}  // namespace vh::ai
