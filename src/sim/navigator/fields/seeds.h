#pragma once

#include "sim/world/navigator/navigator_state.h"

#include <cstdint>
#include <vector>

// What follows from a group's seeds for its fields. The plane is the group's.
namespace vh::sim::nav {

struct Plane;

Box seedBox(const Group& group, const Plane& plane);
// Returns the cells from which a unit touches the goal, ascending: each passable seed, and the passable
// neighbours of the others.
std::vector<CellIndex> seedEntries(const Group& group, const Plane& plane);

enum class SeedReach : std::uint8_t {
    Unknown,  // The cell is not passable, or there is nowhere to stand at the goal.
    Reachable,
    CutOff,  // The goal lies in another component.
};
SeedReach seedReach(const Group& group, const Plane& plane, CellIndex cell);

constexpr std::int32_t detourCells = 32;  // Every field reaches at least this far beyond the direct way.
constexpr std::int32_t crowdSize = 16;    // So many units with one goal get in each other's way.

// Returns the cells that a field reaches further when a crowd heads for one seed.
std::int32_t crowdRoom(const Group& group);

// Returns the radius, in cells, within which so many units of the plane come to rest round a seed.
std::int32_t crowdRadius(const Plane& plane, std::int32_t units);

// Returns the box of all cells from which a seed can be reached.
Box fullWindow(const Group& group, const Plane& plane);
// Returns the part of that which a new field covers: members and seeds, with room for a detour.
Box fieldWindow(const Group& group, const Plane& plane);

// Returns the zones that a new field keeps out of: other crowds, and the inside of the group's ring.
std::vector<AvoidZone> fieldAvoid(const Group& group, const Plane& plane);

}  // namespace vh::sim::nav
