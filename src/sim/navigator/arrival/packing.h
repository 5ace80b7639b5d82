#pragma once

#include "sim/world/navigator/group.h"
#include "sim/world/navigator/member.h"

#include <cstdint>
#include <functional>
#include <vector>

// How far a crowd reaches from its goal, as a route value. A member whose own value is lower has arrived in
// the crowd. Footprints are those of the group's plane.
namespace vh::sim {
class World;
}

namespace vh::sim::nav {

struct Plane;

struct Packing {
    std::vector<CellIndex> cells;  // Ascending by value.
    std::uint32_t lastValue = 0;
};
// Puts up to `count` footprints side by side on the passable cells round `goalCell` that have the lowest
// values. Cells for which `valueOf` answers unreached are left out.
Packing packAround(World& world, const Plane& plane, CellIndex goalCell, std::int32_t count,
                   const std::function<std::uint32_t(Cell)>& valueOf);

// Returns the bound of all units that were sent to the member's target cell; one footprint when it is alone.
std::uint32_t areaBound(World& world, Group& group, const Member& member);

// Returns the bound of so many members round the cell, or 0 for a group without a field. `bound` remembers
// the answer for this cell.
std::uint32_t packedBound(World& world, const Group& group, Bound& bound, CellIndex goalCell,
                          std::int32_t members);

}  // namespace vh::sim::nav
