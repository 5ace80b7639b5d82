#pragma once

#include "server/ai/turn.h"

namespace vh::ai {

// Returns what an idle constructor or factory of this type, at this place, should make next, or null. A
// classic brain draws lots by the scores of the types. A smart one first goes down a ladder of needs. A
// `factory` that stands there already gets nothing that it has no ground for.
KnownType* choose(Turn& turn, const KnownType& builder, Point at, const Unit* factory = nullptr);

// Returns how much the player wants one more of the type, by what it is short of. 0 means not at all.
std::int32_t score(const Turn& turn, const KnownType& known);

// Returns the tower that the builder should put up against raiders, or null while there are enough.
KnownType* chooseTower(Turn& turn, const KnownType& builder, Point at);

}  // namespace vh::ai
