#pragma once

#include "server/ai/turn.h"

#include <optional>

// Gets units out of the yards of the player's own factories.
namespace vh::ai {

// Returns the way out for a ground unit that stands inside a finished factory.
std::optional<Point> yardExit(Turn& turn, const Unit& unit);
// Puts the way out of the yard in front of the unit's orders, if it stands in one.
void exitFirst(Turn& turn, const Unit& unit);
// Returns a free point before the door of a factory that the unit stands in or next to.
std::optional<Point> doorPoint(Turn& turn, const Unit& unit);
// Sends out the units that are idle or stuck in a yard.
void clearYards(Turn& turn);

// True for a finished unit that drives or swims and is not being carried.
bool movesOnGround(const Unit& unit);

}  // namespace vh::ai
