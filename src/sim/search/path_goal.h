#pragma once

#include "sim/search/goal_areas.h"
#include "sim/search/path_grid.h"

#include <variant>

// Where a path search ends: near a point, or in one of the two areas that orders carry.
namespace vh::sim {

struct RetailPointGoal {
    PathCell cell;
    std::int32_t arrivalSlack = 0;    // map units that count as no distance
    std::int32_t arrivalCellsSq = 0;  // a body this near has arrived
    bool operator==(const RetailPointGoal&) const = default;
};

constexpr bool operator==(const RetailRectGoal& a, const RetailRectGoal& b) {
    return a.x0 == b.x0 && a.x1 == b.x1 && a.z0 == b.z0 && a.z1 == b.z1;
}
constexpr bool operator==(const RetailRingGoal& a, const RetailRingGoal& b) {
    return a.centreX == b.centreX && a.centreZ == b.centreZ && a.innerRadius == b.innerRadius &&
           a.outerRadius == b.outerRadius && a.outerCellsSq == b.outerCellsSq;
}

using PathGoal = std::variant<RetailPointGoal, RetailRectGoal, RetailRingGoal>;

// About the map units from the cell to the goal, 0 in it. The searches compare these estimates with each
// other, so the weights of its long and its short side are part of every route.
std::int32_t goalDistance(const PathGoal& goal, PathCell cell);
bool hasArrived(const PathGoal& goal, PathCell cell);
// The cells that searches walk towards; of a ring, sixteen round its middle.
std::vector<PathCell> goalCells(const PathGoal& goal);

}  // namespace vh::sim
