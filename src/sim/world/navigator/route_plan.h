#pragma once

#include "sim/world/navigator/basics.h"
#include "sim/world/navigator/portal.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace vh::sim::nav {

// How much of its window a field covers.
enum class FieldMode : std::uint8_t {
    Window,    // All of it.
    Corridor,  // The sectors along a planned route and round the goal.
    Chain,     // It computes the sectors round the goal, and takes those along the route from the tile cache.
};

// One region on a planned route, with the portal through which it is left towards the goal.
struct ChainNode {
    std::int32_t sector = 0;
    std::uint16_t region = 0;
    // The versions of its sector and of the one beyond the portal for which all this holds.
    std::int32_t sectorVersion = 0, otherVersion = 0;
    std::int32_t prev = -1;  // The node one step nearer the goal; -1 where the goal's sectors come next.
    hier::Portal portal;
    bool fromB = false;  // The field comes from the portal's B side, so this region is on its A side.

    std::int32_t otherSector() const { return fromB ? portal.sectorB : portal.sectorA; }
    std::uint16_t otherRegion() const { return fromB ? portal.regionB : portal.regionA; }
};

// What a search over the sectors found out for a field that has yet to be started.
struct RoutePlan {
    FieldMode mode = FieldMode::Window;
    Box window;
    bool cutOff = false;     // No member can reach the goal. The window is the box of the seeds.
    std::uint64_t area = 0;  // The cells that a corridor or chain field has to compute.

    // One byte for each sector that the window touches, row by row: whether the field covers it, and whether
    // a chain field computes it.
    std::vector<std::uint8_t> sectorMask, goalMask;

    // The first `mainNodes` lie on the members' routes, each after its `prev`. The others lie beside them.
    std::vector<ChainNode> chain;
    std::size_t mainNodes = 0;
};

}  // namespace vh::sim::nav
