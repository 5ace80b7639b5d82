#pragma once

#include <array>
#include <cstdint>

namespace vh::sim::nav {

// Work done so far. Whoever pays from a budget takes off what a counter has grown by.
struct Work {
    std::uint64_t planeWork = 0, nearestWork = 0, ringWork = 0, routeWork = 0, formationWork = 0;
};

enum class FlyerEvent : std::uint8_t {
    TooManyOrderGroups,
    EscortOfStoppedGroup,
    EscortOfStuckGroup,
    LongLift,
    LiftedTargetScan = 5
};

// What has happened so far, for tests and benchmarks. Nothing in the simulation reads it.
struct Stats {
    std::uint64_t registrations = 0, arrivals = 0, settledArrivals = 0, standDowns = 0, trapped = 0,
                  splits = 0;
    std::array<std::uint64_t, 6> flyerEvents{};
};

}  // namespace vh::sim::nav
