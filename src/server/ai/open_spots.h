#pragma once

#include "server/ai/turn.h"

#include <optional>

namespace vh::ai {

// Returns a place near the wanted point where a unit of the type has room, is in the way of no building, and
// can get to from where it is. There is none for a flyer.
std::optional<Point> openSpot(Turn& turn, const UnitType& type, Point wanted, Point from);

// Finds an open spot for a unit. After a failure it does not search about the same point for a minute.
std::optional<Point> unitSpot(Turn& turn, const Unit& unit, Point wanted);

}  // namespace vh::ai
