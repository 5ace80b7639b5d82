#pragma once

#include "sim/world/navigator/navigator_state.h"

#include <cstdint>
#include <utility>
#include <vector>

namespace vh::sim {
class World;
}

// How units read a field, which may still be growing. The plane is always that of the field, and the
// footprint that of the plane. The plain reads are the field's own: cellAt, known, settled, ahead and viaAt.
namespace vh::sim::nav {

struct Plane;

struct Reading {
    std::uint32_t value = unreached;  // What the field holds so far.
    bool certain = false;             // It will not change. unreached then means that no way leads there.
};

// `label` is the component of the group's goal, or -1 when that is not known.
Reading certainValue(const Navigator& nav, const Field& field, const Plane& plane, std::int32_t label,
                     CellIndex cell);
// True when the plane alone shows that the field will never reach the cell.
bool provenUnreached(const Navigator& nav, const Field& field, const Plane& plane, std::int32_t label,
                     CellIndex cell);

constexpr std::int32_t widestLanePassage = 8;  // A passage of more cells has no lanes.

// True when a footprint on this cell would straddle two lanes of a passage that has room for several abreast.
bool laneConflict(const Plane& plane, Cell cell);

enum class Lanes : std::uint8_t { Ignore, Keep };

// Returns the neighbour with the steepest way down, of equals the one nearest to `goalCell`, or noCell when
// none is lower.
CellIndex descend(const Plane& plane, const Field& field, Cell from, CellIndex goalCell,
                  Lanes lanes = Lanes::Keep);
// The same, and it sets `offRoute` when the value of some neighbour is not final. It never clears it.
CellIndex descendStrictly(const Plane& plane, const Field& field, Cell from, CellIndex goalCell, Lanes lanes,
                          bool& offRoute);

// True when the ground that decides the first so many steps down from a cell is as it was in that version of
// the plane. That includes the width of every passage on the way that has lanes.
bool waysStillHold(const Plane& plane, std::uint64_t version, CellIndex from, std::int32_t steps);

// Makes the member's remembered path start at this cell. Call it before a walk with descentStep.
void descentAt(Member& member, const Plane& plane, const Field& field, CellIndex cell);
// Returns the cell after `n` steps down the field, or noCell. `cell` is the one after n - 1 steps.
CellIndex descentStep(Member& member, const Plane& plane, const Field& field, std::int32_t n, CellIndex cell);

// True when the cell has a neighbour that is certainly lower and on which no other group's unit stands still.
bool freeDescent(World& world, const Group& group, const Plane& plane, const Field& field, Cell from);

// Sorts pairs of value and cell by ascending value. Equal values keep their order.
void sortByPotential(std::vector<std::pair<std::uint32_t, CellIndex>>& pairs);

}  // namespace vh::sim::nav
