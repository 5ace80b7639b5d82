#pragma once

#include "sim/navigator/arrival/claimant.h"
#include "sim/world/navigator/point.h"

#include <cstdint>
#include <span>

// An arrival area behind a narrow passage has to fill from the back, or the first to arrive would plug it.
namespace vh::sim::nav {

// Returns the one of these members that is nearest to the middle of the crowd.
std::int32_t middleMember(const World& world, const Point& point, std::span<const std::int32_t> units);

// Returns the cell at which the way of these members enters the point's area through such a passage. It is
// noCell for an area that lies open, and entranceUnknown while the field cannot tell.
CellIndex entrance(World& world, const Point& point, std::span<const std::int32_t> units);

// When a member that holds a formation cell gets to the entrance, it trades that for the deepest cell of
// those still behind it.
void enterArea(const Claimant& claimant, const Point& point, CellIndex entranceCell);

// The same for an area without an entrance, at its edge. Its members trade only after a jam on the way, as at
// a ford far off: the places on the near side would otherwise fill early and wall off all the others.
void enterOpenArea(const Claimant& claimant, Point& point);

}  // namespace vh::sim::nav
