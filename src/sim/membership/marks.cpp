#include "sim/membership/marks.h"

#include "sim/membership/kinds.h"

#include <algorithm>
#include <bit>
#include <cstdlib>

namespace vh::sim::nav {
namespace {

constexpr std::int32_t nearGoal = 10;  // Within so many cells of its goal a unit passes nobody any more.

// Returns the sector of 22.5 degrees that holds the direction, with its two neighbours.
std::uint16_t sectorsOf(std::int32_t dx, std::int32_t dz) {
    constexpr std::int64_t tangent = 414'214, million = 1'000'000;  // Of 22.5 degrees.
    const std::int64_t x = std::abs(dx), z = std::abs(dz);
    const int fromAxis = z * million < x * tangent ? 0 : x >= z ? 1 : x * million < z * tangent ? 3 : 2;
    const int upper = dx >= 0 ? fromAxis : 7 - fromAxis;
    return std::rotl(std::uint16_t{0x8003}, dz >= 0 ? upper : 15 - upper);
}

}  // namespace

void markPass(World& world, const Unit& unit, CellIndex goalCell) {
    PassMarks& marks = world.navigator->steering.passMarks;
    if (marks.masks.empty() || goalCell < 0) return;
    const std::int32_t width = world.terrain.mapWidth;
    const Cell here = cellOf(unit), goal = cellOf(goalCell, width);
    if (cellsBetween(here, goal) <= nearGoal) return;

    const std::uint16_t sectors = sectorsOf(goal.x - here.x, goal.z - here.z);
    const bool fights = !unit.orders.empty() && unit.orders.front().fight;
    const std::int32_t layer =
        std::clamp(unit.owner, 0, PassMarks::owners - 1) + (fights ? PassMarks::owners : 0);
    const Box cells = boxOf({here.x, here.z, unit.type->footprintX, unit.type->footprintZ})
                          .grown(1)
                          .clipped(width, world.terrain.mapHeight);
    constexpr int shift = PassMarks::blockShift;
    for (std::int32_t row = cells.minZ >> shift; row <= cells.maxZ >> shift; ++row)
        for (std::int32_t column = cells.minX >> shift; column <= cells.maxX >> shift; ++column) {
            const auto word =
                static_cast<std::uint32_t>((row * marks.columns + column) * PassMarks::layers + layer);
            if (marks.masks[word] == 0) marks.touched.push_back(word);
            marks.masks[word] |= sectors;
        }
}

void clearPassMarks(World& world) {
    PassMarks& marks = world.navigator->steering.passMarks;
    for (const std::uint32_t word : marks.touched) marks.masks[word] = 0;
    marks.touched.clear();
    marks.columns = ((world.terrain.mapWidth - 1) >> PassMarks::blockShift) + 1;
    marks.rows = ((world.terrain.mapHeight - 1) >> PassMarks::blockShift) + 1;
    marks.masks.resize(at(marks.columns * marks.rows * PassMarks::layers));
}

}  // namespace vh::sim::nav
