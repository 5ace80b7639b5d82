#pragma once

#include "server/ai/turn.h"

#include <optional>

namespace vh::ai {

// Sorts the player's new units into squads by what they are, and forgets those that it has lost.
void assignSquads(Turn& turn);

// Returns the mean position of a squad, or nothing for an empty one.
std::optional<Point> centroid(const Turn& turn, const Squad& squad);

}  // namespace vh::ai
