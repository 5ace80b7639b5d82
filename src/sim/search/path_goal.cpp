/*
 * Answers three questions about a goal: how far a cell is from it, whether a body there has
 * arrived, and which cells to walk towards. Each kind of goal has its own overload for each
 * question, and the public functions at the end pick it by the variant's current type. Distances
 * are weighted estimates, whereas points and rings judge arrival by squared cells, so the two
 * answers have separate limits.
 */
#include "sim/search/path_goal.h"

#include "sim/core/trig.h"

#include <algorithm>
#include <cstdlib>

namespace vh::sim {

namespace {

// A straight step counts 18 and a diagonal one 25; 3 cells by 4 make 93.
std::int32_t octagonal(std::int32_t dx, std::int32_t dz) {
    const auto [shorter, longer] = std::minmax({std::abs(dx), std::abs(dz)});
    return 7 * shorter + 18 * longer;
}

// Widened before multiplying, so that large offsets do not overflow 32 bits.
std::int64_t cellsSq(std::int32_t dx, std::int32_t dz) {
    return std::int64_t{dx} * dx + std::int64_t{dz} * dz;
}

std::int32_t distance(const RetailPointGoal& goal, PathCell cell) {
    return std::max(0, octagonal(cell.x - goal.cell.x, cell.z - goal.cell.z) - goal.arrivalSlack);
}

std::int32_t distance(const RetailRectGoal& goal, PathCell cell) {
    const std::int32_t dx = std::max({goal.x0 - cell.x, cell.x - goal.x1, 0});
    const std::int32_t dz = std::max({goal.z0 - cell.z, cell.z - goal.z1, 0});
    // Inside, the way leads out to the nearest side: 3 cells from it make 48. On the border this
    // is 0.
    if (dx == 0 && dz == 0)
        return 16 * std::min({cell.x - goal.x0, goal.x1 - cell.x, cell.z - goal.z0, goal.z1 - cell.z});
    return 16 * std::max(dx, dz) + 6 * std::min(dx, dz);
}

std::int32_t distance(const RetailRingGoal& goal, PathCell cell) {
    const std::int32_t fromCentre = octagonal(cell.x - goal.centreX, cell.z - goal.centreZ);
    if (fromCentre > goal.outerRadius) return fromCentre - goal.outerRadius;
    return std::max(0, goal.innerRadius - fromCentre);
}

bool arrived(const RetailPointGoal& goal, PathCell cell) {
    return cellsSq(cell.x - goal.cell.x, cell.z - goal.cell.z) <= goal.arrivalCellsSq;
}

// The interior does not count as arrival, only the border cells do.
bool arrived(const RetailRectGoal& goal, PathCell cell) {
    const bool inside = cell.x >= goal.x0 && cell.x <= goal.x1 && cell.z >= goal.z0 && cell.z <= goal.z1;
    return inside && distance(goal, cell) == 0;
}

bool arrived(const RetailRingGoal& goal, PathCell cell) {
    // Rounds down, which lets bodies slightly further in: 100 map units become 6 cells.
    const std::int64_t inner = goal.innerRadius / cellSize;
    const std::int64_t apart = cellsSq(cell.x - goal.centreX, cell.z - goal.centreZ);
    return apart >= inner * inner && apart <= goal.outerCellsSq;
}

std::vector<PathCell> cells(const RetailPointGoal& goal) { return {goal.cell}; }

std::vector<PathCell> cells(const RetailRectGoal& goal) {
    std::vector<PathCell> border;
    for (std::int32_t x = goal.x0; x <= goal.x1; ++x)
        border.insert(border.end(), {{x, goal.z0}, {x, goal.z1}});
    // Leaves out the corners, which the rows above already hold. A rectangle of 3 by 3 gives 8
    // cells.
    for (std::int32_t z = goal.z0 + 1; z < goal.z1; ++z)
        border.insert(border.end(), {{goal.x0, z}, {goal.x1, z}});
    return border;
}

std::vector<PathCell> cells(const RetailRingGoal& goal) {
    // South, north, east and west before the others: the first of two cells equally near is walked to.
    constexpr Bam angles[] = {0x8000, 0,      0xC000, 0x4000, 0x1000, 0x2000, 0x3000, 0x5000,
                              0x6000, 0x7000, 0x9000, 0xA000, 0xB000, 0xD000, 0xE000, 0xF000};
    // Aims midway between the two radii. 64 bits are needed for the product with the sine.
    const std::int64_t radius = std::int64_t{(goal.innerRadius + goal.outerRadius) / 2} << 16;
    const auto offset = [&](std::int32_t part) {  // in cells, from map units of 16.16 and 8192ths
        // Adding half a cell before the shift rounds to the nearest cell: 160 map units north give
        // -10, and south 10.
        return static_cast<std::int32_t>((0x80000 - ((part * radius) >> 13)) >> 20);
    };
    std::vector<PathCell> ring;
    for (const Bam angle : angles)
        ring.push_back({goal.centreX + offset(sinTable(angle)), goal.centreZ + offset(cosTable(angle))});
    return ring;
}

}  // namespace

// A new type in PathGoal needs its own distance, arrived and cells, or these visits do not
// compile.
std::int32_t goalDistance(const PathGoal& goal, PathCell cell) {
    return std::visit([&](const auto& one) { return distance(one, cell); }, goal);
}
bool hasArrived(const PathGoal& goal, PathCell cell) {
    return std::visit([&](const auto& one) { return arrived(one, cell); }, goal);
}
std::vector<PathCell> goalCells(const PathGoal& goal) {
    return std::visit([](const auto& one) { return cells(one); }, goal);
}

}  // namespace vh::sim
