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

// Who wanted more of a field. It is only counted.
enum class RouteNeed : std::uint8_t { Step, Scan, Blocks, Slot, Ring, Area, Uncertain };

struct RouteStats {
    std::uint64_t fieldsStarted = 0, fieldsAdopted = 0, fieldsEvicted = 0;
    std::uint64_t fieldWork = 0, peakFieldWork = 0;  // In all ticks, and in the busiest one.
    std::uint64_t corridorPlans = 0, chainPlans = 0, repairedPlans = 0;
    std::uint64_t tilesBuilt = 0, tileHits = 0, tilesPrefetched = 0;
    std::uint64_t blockRouteReplans = 0, committedPredictions = 0;
    std::array<std::uint64_t, 7> needs{}, runsOnRoute{};  // By RouteNeed.
};

// What has happened so far, for tests and benchmarks. Nothing in the simulation reads it.
struct Stats {
    std::uint64_t registrations = 0, arrivals = 0, settledArrivals = 0, standDowns = 0, trapped = 0,
                  splits = 0;
    std::array<std::uint64_t, 6> flyerEvents{};
    // Manoeuvres.
    std::uint64_t passes = 0, overtakes = 0, swaps = 0, detours = 0, yields = 0, partings = 0, presses = 0;
    std::uint64_t trades = 0;
    // Lines of sight down the field, by Vertex::Outcome. They are measured only with `instrumentProbes`.
    std::array<std::uint64_t, 4> vertexOutcomes{};
    std::uint64_t vertexChainCells = 0;
    RouteStats routes;
};

}  // namespace vh::sim::nav
