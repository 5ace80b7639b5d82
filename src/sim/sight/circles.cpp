/*
 * Sorts circles into square blocks of 256 map units, so that a question about a point looks at one
 * block. `add` marks a block as whole when a single circle covers it, and otherwise lists the
 * circle's index there; `covers` then measures just the listed circles. Circles pile up until
 * `clear`, which must come before a new set.
 */
#include "sim/sight/circles.h"

#include <algorithm>

namespace vh::sim {

CircleCover::CircleCover(std::int32_t mapWidth, std::int32_t mapHeight)
    : columns((mapWidth * cellSize >> blockShift) + 1),
      rows((mapHeight * cellSize >> blockShift) + 1),
      blocks(static_cast<std::size_t>(columns * rows)) {}

void CircleCover::clear() {
    if (circles.empty()) return;
    circles.clear();
    // The rims hold indices into `circles`, so they must be emptied together with it.
    for (Block& block : blocks) block.whole = false, block.rims.clear();
}

void CircleCover::add(Fixed x, Fixed z, std::int64_t radius) {
    const auto number = static_cast<std::uint32_t>(circles.size());
    circles.push_back({x, z, radius * radius});
    const std::int64_t centreX = x.floorInt(), centreZ = z.floorInt();
    const auto blockOf = [](std::int64_t at, std::int32_t count) {
        return static_cast<std::int32_t>(std::clamp<std::int64_t>(at >> blockShift, 0, count - 1));
    };
    // Distances drop their fractions, so a little is taken off and added where that could matter.
    constexpr std::int64_t slack = 2, size = 1 << blockShift;
    const auto farthest = [](std::int64_t centre, std::int64_t from) {
        return std::max(std::abs(centre - from), std::abs(centre - (from + size))) + slack;
    };
    for (std::int32_t row = blockOf(centreZ - radius - slack, rows);
         row <= blockOf(centreZ + radius + slack, rows); ++row)
        for (std::int32_t column = blockOf(centreX - radius - slack, columns);
             column <= blockOf(centreX + radius + slack, columns); ++column) {
            Block& block = blocks[static_cast<std::size_t>(row * columns + column)];
            // Its list may still hold older circles, but `covers` tests the byte first.
            if (block.whole) continue;
            // For radius 1000 around (128, 128), the block in row 0, column 3 has its far side 896
            // + 2 away: 898² + 130² = 823304 is below 1000000, so it is whole. Column 4 gives
            // 1154² and goes to the rims.
            const std::int64_t dx = farthest(centreX, std::int64_t{column} << blockShift);
            const std::int64_t dz = farthest(centreZ, std::int64_t{row} << blockShift);
            block.whole = dx * dx + dz * dz < radius * radius;
            if (!block.whole) block.rims.push_back(number);
        }
}

bool CircleCover::covers(Fixed x, Fixed z) const {
    const std::int32_t column = std::clamp(x.floorInt() >> blockShift, 0, columns - 1);
    const std::int32_t row = std::clamp(z.floorInt() >> blockShift, 0, rows - 1);
    const Block& block = blocks[static_cast<std::size_t>(row * columns + column)];
    return block.whole || std::ranges::any_of(block.rims, [&](std::uint32_t number) {
               const Circle& circle = circles[number];
               return distanceSq(x, z, circle.x, circle.z) < circle.radiusSq;
           });
}

}  // namespace vh::sim
