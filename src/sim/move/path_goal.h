#pragma once

#include "sim/move/path_grid.h"

#include <variant>

// Where a path search ends.
namespace vh::sim {

struct RetailPointGoal {
    PathCell cell;
    std::int32_t arrivalSlack = 0;    // map units that count as no distance
    std::int32_t arrivalCellsSq = 0;  // a body this near has arrived
    bool operator==(const RetailPointGoal&) const = default;
};

// Only the border counts: beside a building site, not in it.
struct RetailRectGoal {
    std::int32_t x0 = 0, x1 = 0, z0 = 0, z1 = 0;  // inclusive
    bool operator==(const RetailRectGoal&) const = default;
};

struct RetailRingGoal {
    std::int32_t centreX = 0, centreZ = 0;
    std::int32_t innerRadius = 0, outerRadius = 0;  // map units
    std::int32_t outerCellsSq = 0;
    bool operator==(const RetailRingGoal&) const = default;
};

using PathGoal = std::variant<RetailPointGoal, RetailRectGoal, RetailRingGoal>;

// About the map units from the cell to the goal, 0 in it. The searches compare these estimates with each
// other, so the weights of its long and its short side are part of every route.
std::int32_t goalDistance(const PathGoal& goal, PathCell cell);
bool hasArrived(const PathGoal& goal, PathCell cell);
// The cells that searches walk towards; of a ring, sixteen round its middle.
std::vector<PathCell> goalCells(const PathGoal& goal);

}  // namespace vh::sim
