#pragma once

#include "server/ai/turn.h"

namespace vh::ai {

// Keeps the strikers of a force together. While they are few they gather; once there are six they are
// launched.
void taskStrike(Turn& turn, Force& force);
// Finds new targets for the strikers whose targets have died.
void retarget(Turn& turn, const Force& force);

}  // namespace vh::ai
