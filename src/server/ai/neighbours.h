#pragma once

#include "server/ai/turn.h"

// The ground of others. A player who only defends leaves it to them: with buildings there he would take them
// for intruders in their own base, and artillery that waits within its range would shoot at them.
namespace vh::ai {

// Remembers where everybody began: at his commander's place, or later in the match at his oldest building.
void noteHomes(Turn& turn);

// Returns whether an enemy's first place, a tower of his, or anything that he has built on his own half is
// nearer to the point than the player's own first place.
bool isBeyondBorder(Turn& turn, Point at);
// The same for a player who strikes. One who only defends leaves others also what they build on his half.
bool isOthersGround(Turn& turn, Point at);
// Returns whether artillery at the point has nobody's first place in its range, with so much to spare.
bool sparesHomes(Turn& turn, Point at, float margin = 0);
// Returns whether a gun of that range hits somebody's first place while it strolls about the player's own.
bool reachesHomesFromBase(Turn& turn, float range);
// Returns whether a gun of that range at the point hits what stands on somebody else's ground.
bool reachesOthersGround(Turn& turn, Point at, float range);
// Returns whether somebody who stays there leaves the others alone.
bool isPeaceful(Turn& turn, Point at, float margin = 0);

}  // namespace vh::ai
