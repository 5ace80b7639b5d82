#pragma once

#include "sim/core/cells.h"

#include <array>
#include <cstdint>
#include <vector>

// What path searches and those who ask for them share. A body is named by the first cell of its footprint
// everywhere: in requests, in goals, and in the routes that come back.
namespace vh::sim {

using PathCell = Cell;

// Eight directions, counter-clockwise from north; the odd ones are diagonal.
inline constexpr std::array<std::int32_t, 8> neighbourX = {0, -1, -1, -1, 0, 1, 1, 1};
inline constexpr std::array<std::int32_t, 8> neighbourZ = {-1, -1, 0, 1, 1, 1, 0, -1};

constexpr PathCell stepped(PathCell cell, int direction, int steps = 1) {
    const auto index = static_cast<std::size_t>(direction);
    return {cell.x + steps * neighbourX[index], cell.z + steps * neighbourZ[index]};
}
// The nearest of the eight to an angle; halfway between two, the higher.
constexpr int pathDirection(Bam angle) { return ((angle + 4096) >> 13) & 7; }

// The centre of a footprint `size` cells long that begins at `cell`, on either axis.
constexpr Fixed footprintCentre(std::int32_t cell, std::int32_t size) {
    return Fixed::fromInt(saturate32(std::int64_t{cell} * cellSize + std::int64_t{size} * 8));
}

// What a search makes of the mobile bodies that have come to rest.
enum class Standing : std::uint8_t {
    GoRound,
    Overlook,  // They will have moved on by then.
};

// A route as the corners of its way, from the body's cell on.
struct PathRoute {
    std::vector<PathCell> corners;  // empty: there is no way, or none is needed
    bool approximate = false;       // ends short of the goal
    Standing standing = Standing::GoRound;
    bool wholeWay = false;  // no other was asked for
};

}  // namespace vh::sim
