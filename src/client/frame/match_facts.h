#pragma once

#include "net/wire/pathfinding_mode.h"
#include "sim/world/terrain_state.h"

#include <cstdint>
#include <string>
#include <vector>

namespace vh::client {

// What never changes in a match, copied from the World once after set-up. Any thread may read it.
struct MatchFacts {
    std::vector<sim::FeatType> featTypes;
    std::int32_t gravityPerTick = 0;  // 16.16 world units a tick, each tick.
    net::PathfindingMode pathfindingMode{};
    bool doubleSight = false, lavaWorld = false, noSeaLevelTrigger = false;
    std::int32_t unitLimit = 0;  // 0 or less: none.
    std::uint64_t mapDigest = 0;

    bool buildRestricted = false;                // Only the following types may be built.
    std::vector<std::string> buildRestrictions;  // Sorted, in lower case.

    std::vector<std::uint8_t> metalPlane;  // What an extractor finds on each cell; empty without deposits.
    std::int32_t metalPlaneWidth = 0, metalPlaneHeight = 0;
    std::uint8_t defaultMetal = 0;
    std::vector<std::pair<float, float>> depositSpots;

    float timeMultiplier = 0, killMultiplier = 0;  // Score for 60 ticks, and for a kill.
    bool benchRunning = false;                     // The World releases the waves of a benchmark.

    // Null for an index outside the table, such as the -1 of a unit that leaves no wreck.
    const sim::FeatType* featType(std::int32_t index) const {
        return static_cast<std::size_t>(index) < featTypes.size()
                   ? &featTypes[static_cast<std::size_t>(index)]
                   : nullptr;
    }
};

}  // namespace vh::client
