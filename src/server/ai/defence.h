#pragma once

#include "server/ai/turn.h"

namespace vh::ai {

// Sends up to three units against each enemy near the base, calls back those whose intruder is gone, and
// moves idle units out of the base. A brain that does not strike does this in its place.
void taskDefend(Turn& turn);

}  // namespace vh::ai
