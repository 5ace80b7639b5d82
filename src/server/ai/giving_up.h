#pragma once

#include "server/ai/turn.h"

namespace vh::ai {

// Destroys what is left of a player once his whole team can build nothing any more and has found nobody to
// fight for two minutes. Otherwise a submarine in a lake of its own, or a forgotten mine, would keep the
// match from ending. The strongest team does not give up to others that cannot build either.
void taskGiveUp(Turn& turn);

}  // namespace vh::ai
