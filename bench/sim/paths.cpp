// Path searches over a large map: a tenth of it ponds, one tree a hundred cells.

#include "sim/search/path_service.h"

#include <benchmark/benchmark.h>
#include <numeric>
#include <random>

namespace vh::sim {
namespace {

constexpr std::int32_t side = 1024;

// A host without units or a world behind it: it answers the search from a plain array of cell
// classes, and a unit is no more than a number that determines its starting cell. So the
// benchmarks measure the search and the service rather than a game.
struct Land : PathHost {
    Land() : classes(side * side, 6), seat(250) {
        std::mt19937 random(3);
        const auto block = [&](std::int32_t x, std::int32_t z) {
            // Ponds may hang over the edge of the map; what lies outside is dropped.
            if (x >= 0 && z >= 0 && x < side && z < side) classes[static_cast<std::size_t>(z * side + x)] = 0;
        };
        for (int pond = 0; pond < 340; ++pond) {
            // The radius runs from 4 to 16 cells.
            const auto radius = static_cast<std::int32_t>(random() % 13 + 4),
                       x = static_cast<std::int32_t>(random() % side),
                       z = static_cast<std::int32_t>(random() % side);
            for (std::int32_t dz = -radius; dz <= radius; ++dz)
                for (std::int32_t dx = -radius; dx <= radius; ++dx)
                    if (dx * dx + dz * dz <= radius * radius) block(x + dx, z + dz);
        }
        for (int tree = 0; tree < side * side / 100; ++tree)
            block(static_cast<std::int32_t>(random() % side), static_cast<std::int32_t>(random() % side));
        // Units 1 to 250, all of them player 0's.
        std::iota(seat.begin(), seat.end(), 1);
    }

    std::span<const std::int32_t> seats(int player) const override {
        return player == 0 ? std::span<const std::int32_t>(seat) : std::span<const std::int32_t>();
    }
    bool admits(std::int32_t) override { return true; }
    PathStart prepare(std::int32_t unit, Standing) override {
        // The unit's number is the seed, so a unit starts from the same cell at each search.
        return {freeCell(static_cast<unsigned>(unit)), 0};
    }
    // Cells outside the map count as class 0, the same as ponds and trees, so the search may ask
    // beyond the edge.
    int classOf(std::int32_t, PathCell cell) override {
        return cell.x >= 0 && cell.z >= 0 && cell.x < side && cell.z < side
                   ? classes[static_cast<std::size_t>(cell.z * side + cell.x)]
                   : 0;
    }
    void release(std::int32_t) override {}
    void deliver(std::int32_t, const PathRoute&, Fixed, Fixed) override { ++delivered; }

    // Draws cells until one has a class above 3. The same seed gives the same cell. Open cells
    // have class 6 and cover most of the land, so few draws are needed.
    PathCell freeCell(unsigned seed) {
        std::mt19937 random(seed);
        for (;;) {
            const PathCell cell{static_cast<std::int32_t>(random() % side),
                                static_cast<std::int32_t>(random() % side)};
            if (classOf(0, cell) > 3) return cell;
        }
    }

    std::vector<std::uint8_t> classes;
    std::vector<std::int32_t> seat;
    std::int64_t delivered = 0;
};

// Whole searches, from one end of the map to anywhere.
void search(benchmark::State& bench) {
    Land land;
    RetailSearchAttempt attempt;
    std::int64_t work = 0;
    unsigned number = 0;
    for (auto _ : bench) {
        // The number changes both the goal and the starting unit, which cycles through 1 to 500.
        ++number;
        const PathTask task{
            .goal = RetailPointGoal{land.freeCell(number * 7 + 1), 4}, .width = side, .height = side};
        // The first slice gets 98304 units of work. If that does not finish the search, the loop
        // goes on with an allowance of 1 << 30.
        auto slice = attempt.begin(land, static_cast<std::int32_t>(number % 500 + 1), task, 3 * 65536 / 2);
        // The loop's first clause adds the work of the opening slice, its last clause that of each
        // later one. A search that finishes at once skips the body but is still counted.
        for (work += slice.work; !slice.finished; work += slice.work)
            slice = attempt.advance(land, 1, 1 << 30);
    }
    bench.counters["work"] =
        benchmark::Counter(static_cast<double>(work), benchmark::Counter::kAvgIterations);
    bench.counters["work/s"] = benchmark::Counter(static_cast<double>(work), benchmark::Counter::kIsRate);
}
BENCHMARK(search)->Name("path_search_1024")->Unit(benchmark::kMicrosecond);

// One tick of the service while every unit wants a way: its cost is bounded, whatever they ask.
void tick(benchmark::State& bench) {
    Land land;
    PathService service;
    unsigned number = 0;
    for (auto _ : bench) {
        for (const std::int32_t unit : land.seat)
            if (!service.waits(unit))
                service.request(land, unit,
                                {.task = {.goal = RetailPointGoal{land.freeCell(++number), 4},
                                          .width = side,
                                          .height = side}});
        service.tick(land);
    }
    // Routes delivered per tick, on average.
    bench.counters["routes"] =
        benchmark::Counter(static_cast<double>(land.delivered), benchmark::Counter::kAvgIterations);
}
BENCHMARK(tick)->Name("path_service_tick")->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace vh::sim

BENCHMARK_MAIN();
