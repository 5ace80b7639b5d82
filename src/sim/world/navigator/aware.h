#pragma once

#include "sim/world/navigator/basics.h"

#include <cstdint>
#include <map>
#include <utility>
#include <vector>

// What the look-ahead has measured at the start of a sweep, for as long as the sweep takes to visit every
// group. Lengths are in whole map units, velocities in map units a second.
namespace vh::sim::nav {

// The members of one point while they are on the move.
struct AwareCrowd {
    CommandKey pointKey;
    std::uint64_t key = 0;      // Its player and command, in the form of a group's `softKey`.
    std::int64_t x = 0, z = 0;  // Its middle.
    std::int64_t vx = 0, vz = 0, speed = 1;
    std::int64_t radius = 0;
    std::int64_t back = 0, front = 0, side = 0;  // How far it reaches from its middle, seen along its way.
};

// Sums over the members of one group that are on the move.
struct AwareAcc {
    std::int64_t sumX = 0, sumZ = 0, sumSq = 0, count = 0;
    std::int64_t reach = 0;  // The longest sight distance.
    std::int64_t pace = 0;   // The lowest top speed, in 1/65536 map units a tick; 0 if nobody can move.
};

struct Aware {
    static constexpr int bucketShift = 10;

    std::int32_t cursor = -1;  // The id of the last group visited, or -1 between two sweeps.
    std::uint32_t roundTick = 0;
    std::uint64_t digest = 0;  // It stands for all that follows in the digest of the World.

    std::vector<AwareCrowd> crowds;
    std::map<std::int32_t, AwareAcc> sums;  // By group id.
    // For each square of 1024 map units, row by row, the crowds that will touch it within 15 seconds.
    std::int32_t columns = 0, rows = 0;
    std::vector<std::vector<std::uint32_t>> buckets;
    std::vector<std::pair<std::uint64_t, std::uint32_t>> byKey;  // Key and index of each crowd, ascending.
};

}  // namespace vh::sim::nav
