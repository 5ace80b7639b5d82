#pragma once

#include "server/ai/turn.h"

namespace vh::ai {

// Sends the flyers on patrol: five or more on a raid across the map, fewer about the base. They are given no
// targets, and attack what they meet.
void taskAir(Turn& turn);

}  // namespace vh::ai
