// Flow fields on a map of 1024 x 1024 cells with one rock in a hundred: growing them, walking down them, and
// building their plane.

#include "tests/sim/navigator/fields/routed_ground.h"

#include <benchmark/benchmark.h>
#include <cstdint>
#include <random>

namespace vh::sim::nav {
namespace {

struct Land : test::RoutedGround {
    Land() : RoutedGround(1024) {
        std::mt19937 random(3);
        const auto anywhere = [&] { return static_cast<std::int32_t>(random() % 900) + 60; };
        for (int rock = 0; rock < 9000; ++rock) close({anywhere(), anywhere(), 1, 1});
    }
};

// Builds the same field again and again, and counts the cells that it expands.
void grow(benchmark::State& state, int members, Cell goal) {
    Land land;
    Group& group = land.send(2, test::block({10, 10}, 10, members), goal);
    for (auto _ : state) {
        while (group.field == noField || !land.fieldOf(group)->readable()) land.serve();
        releaseField(land.nav.routes, group.field);
        listGroup(land.world, group);
    }
    const RouteStats& stats = land.nav.stats.routes;
    state.counters["work"] = {static_cast<double>(stats.fieldWork), benchmark::Counter::kAvgIterations};
    state.counters["cached_tiles"] = {static_cast<double>(stats.tileHits),
                                      benchmark::Counter::kAvgIterations};
}
BENCHMARK_CAPTURE(grow, lone_unit_near, 1, Cell{28, 16})->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(grow, crowd_across_256, 100, Cell{256, 256})->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(grow, crowd_across_1024, 100, Cell{1000, 1000})->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(grow, squad_across_1024, 10, Cell{1000, 1000})->Unit(benchmark::kMicrosecond);

void walk(benchmark::State& state) {
    Land land;
    Group& group = land.send(2, test::block({10, 10}, 10, 100), {1000, 800});
    land.grow(group);
    std::int64_t steps = 0;
    for (auto _ : state) steps += std::ssize(land.wayFrom(group, {10, 10}));
    state.SetItemsProcessed(steps);
}
BENCHMARK(walk)->Unit(benchmark::kMicrosecond);

// More changes between two ticks than the map keeps a list of: each plane that is in use is built anew.
void rebuildPlane(benchmark::State& state) {
    Land land;
    const Group& group = land.send(2, {{10, 10}}, {1000, 800});
    for (auto _ : state) {
        land.world.terrain.navigatorChangesOverflow = true;
        syncStatic(land.world);
        benchmark::DoNotOptimize(land.planeOf(group).labelCount);
    }
}
BENCHMARK(rebuildPlane)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vh::sim::nav

BENCHMARK_MAIN();
