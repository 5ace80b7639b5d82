#pragma once

#include "sim/world/navigator/basics.h"

#include <cstdint>

namespace vh::sim::hier {

// The two sides that a sector owns. Its west and north sides belong to its neighbours.
constexpr std::uint8_t eastSide = 0, southSide = 1;

// A region is a connected passable area within one sector.
constexpr std::uint16_t noRegion = 0xFFFF;

// Names a region across its whole plane.
using RegionKey = std::uint64_t;
constexpr RegionKey regionKey(std::int32_t sector, std::uint16_t region) {
    return static_cast<RegionKey>(sector) << 16 | region;
}
constexpr std::int32_t sectorOfKey(RegionKey key) { return static_cast<std::int32_t>(key >> 16); }
constexpr std::uint16_t regionOfKey(RegionKey key) { return static_cast<std::uint16_t>(key); }

// An unbroken run along the border of two sectors where the cells on both sides are passable.
struct Portal {
    std::int32_t sectorA = 0, sectorB = 0;  // A owns the side and lies west or north of it.
    std::uint16_t regionA = 0, regionB = 0;
    std::uint8_t axis = eastSide;
    std::int32_t start = 0, length = 0;  // Rows on an east side, columns on a south side.

    constexpr bool operator==(const Portal&) const = default;
};

}  // namespace vh::sim::hier
