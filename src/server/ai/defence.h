#pragma once

#include "server/ai/turn.h"

namespace vh::ai {

// Returns the armed enemies that come near the player's buildings by land or water. For a player who is not
// wary it is always empty.
const std::vector<const Unit*>& raidersOf(Turn& turn);

// Sends a few units against each enemy near the base, and calls back those whose intruder is gone. A brain
// that does not strike also keeps the others before the base, and out of their neighbours' sight.
void taskDefend(Turn& turn);

// Lets the army of a player who only defends fire first while somebody attacks him, and only fire back in
// peace. At will, his guns would also kill who stands idle on his own half.
void taskPeace(Turn& turn);

// Returns whether the army of a player who only defends has grown, in peace, beyond the ground where it
// leaves others alone.
bool crowdsOthers(Turn& turn);

// Returns an enemy whose D-gun a commander at the point would have to fear, or nothing.
const Unit* duellistNear(Turn& turn, Point at);

// A commander keeps out of the reach of D-guns. When he has been hit he goes home to his towers, and stays
// there until the raiders are gone.
void taskRetreat(Turn& turn);

}  // namespace vh::ai
