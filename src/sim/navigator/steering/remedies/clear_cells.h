#pragma once

#include "sim/core/require.h"
#include "sim/navigator/bodies/room.h"
#include "sim/navigator/rings/geometry.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>

// Where a unit that is in the way can go.
namespace vh::sim::nav {

struct Member;
struct Point;

constexpr std::int32_t farthestAside = 4;  // Cells.

// The ground that units which make way must leave: the asker's path, and the spots that others were given.
class KeepClear {
  public:
    void add(const CellRect& cells) {
        require(count < rects.size(), "more ground to keep clear than there are bodies");
        rects[count++] = cells;
    }
    bool meets(const CellRect& cells) const {
        return std::any_of(rects.data(), rects.data() + count,
                           [&](const CellRect& r) { return overlap(r, cells); });
    }

  private:
    std::array<CellRect, Bodies::capacity + 2> rects;
    std::size_t count = 0;
};

// Returns all that a body covers during a step to a neighbouring cell, and during `onward` more such steps.
KeepClear pathOf(Footprint body, Cell from, Cell to, std::int32_t onward = 0);

// Returns the cell, up to `farthest` steps away in one direction, on which a member is out of the way and
// best off on its own route. It never goes back against the direction in which it last made way.
std::optional<Cell> clearCell(World& world, const Unit& unit, const Member& member, const KeepClear& ground,
                              std::int32_t farthest = farthestAside);

// True when an arrived unit may stand on this cell while it makes way. It stays close to where it first
// stood, and at a formation inside that and off the places of others. `point` is null when nobody is bound
// there any more.
bool suitsArrived(const World& world, const Unit& unit, const Point* point, Cell spot);

// Returns the neighbouring cell nearest to its home on which an arrived unit is out of the way.
std::optional<Cell> settledClearCell(const World& world, const Unit& unit, const Point& point,
                                     const KeepClear& ground);

}  // namespace vh::sim::nav
