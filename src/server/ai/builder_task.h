#pragma once

#include "server/ai/turn.h"

namespace vh::ai {

// Gives the constructors their work, frees those that are stuck, and sends idle ones to patrol the base.
void taskBuilders(Turn& turn);

}  // namespace vh::ai
