#pragma once

#include <cstdint>

namespace vh::net {

// How ground units find their way. Unscoped, since the rules of a room are plain bytes that may hold any
// number.
enum PathfindingMode : std::uint8_t {
    Retail = 0,  // each unit by itself, as in the classic game
    Rirozo = 4,  // groups keep together
};

constexpr bool isPathfindingMode(std::uint8_t mode) { return mode == Retail || mode == Rirozo; }

}  // namespace vh::net
