#pragma once

#include "sim/navigator/steering/mover.h"

// A small crowd of mixed speeds is laid out by speed, the fastest in front. The slower members then let the
// faster ones through to their places.
namespace vh::sim::nav {

constexpr std::int32_t noRank = -1;

// Returns the unit's speed class in the point's layout, 0 for the fastest, or noRank.
std::int32_t rankOf(const Point& point, std::int32_t unit);

// Returns the member's pace for this tick. Close to its goal it slows down while a faster mate is coming up
// beside.
Fixed laidPace(const Mover& mover);

// True while a member that stands on its place keeps its order, because faster ones may yet need it to make
// way.
bool waitOnSpot(const World& world, const Unit& unit, const Member& member);

// Asks the one or two slower mates on the cell to clear the member's way, whether they have arrived or not.
// Either all of them will, or the answer is false and nothing has changed.
bool laidGiveWay(Mover& mover, Cell entered, Vec way);

}  // namespace vh::sim::nav
