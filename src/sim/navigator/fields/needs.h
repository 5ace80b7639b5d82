#pragma once

#include "sim/world/navigator/navigator_state.h"

#include <cstdint>

namespace vh::sim {
class World;
}

// A field that no crowd needs as a whole grows only as far as somebody asks. A margin says by how much, in
// the field's own units, it must have grown beyond the cell.
namespace vh::sim::nav {

// Returns the margin that a member needs at its own cell: enough to look ahead, and to pass round the crowd
// that it belongs to. `size` is the longer side of its footprint. The point may be null.
std::uint32_t memberMargin(const Point* point, MissionKind kind, std::int32_t size);

// A member waits for this cell of its group's field now.
void demand(World& world, Group& group, Field& field, CellIndex cell, std::uint32_t margin);
// The group will soon want this cell. Does nothing when its field is not one that grows on request.
void need(World& world, Group& group, CellIndex cell, std::uint32_t margin, RouteNeed reason);
// The group relies on all of its field from now on.
void runOnRoute(World& world, Group& group, RouteNeed reason);

// Asks for the tile of a chain field that lies beside the route and covers this cell. Returns true when the
// request is in the queue, and false when the chain has no such tile to give.
bool requestRepair(World& world, Field& field, CellIndex cell);

}  // namespace vh::sim::nav
