#pragma once

#include "server/ai/turn.h"

namespace vh::ai {

// Destroys what is left of a player who can build nothing any more and finds nobody to fight. Otherwise a
// submarine in a lake of its own, or a pump on its ground, would keep the match from ending.
void taskGiveUp(Turn& turn);

}  // namespace vh::ai
