// What 5,000 bodies on a large map cost before any of them is steered: their cells, and their routes.

#include "sim/planes/bodies.h"

#include "sim/orders/paths.h"
#include "sim/orders/world_path_host.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/terrain.h"
#include "tests/support/flat_world.h"

#include <benchmark/benchmark.h>
#include <random>

namespace vh::sim {
namespace {

constexpr std::int32_t side = 1024;

// The world that the three benchmarks share: ten players with 500 two-by-two tanks each, whose
// driving and asking for routes are separate steps, so that a benchmark can time one without the
// other.
struct Armies : test::FlatWorld {
    Armies() : FlatWorld(10, side) {
        std::vector<std::uint16_t> codes(side * side, cell_code::empty);
        // Blockers are drawn with repetition, so they cover slightly less than one cell in a
        // hundred.
        for (std::size_t tree = 0; tree < codes.size() / 100; ++tree)
            codes[random() % codes.size()] = cell_code::blocker;
        setTerrain(world.terrain, std::vector<std::uint8_t>(codes.size(), 50), side, side, 0, codes);
        UnitType& tank = type("tank");
        tank.footprintX = tank.footprintZ = 2;
        buildNavClasses(world.terrain, types);
        // A hundred columns and fifty rows, 140 map units apart. The last tank stands at x 14360,
        // z 7360, well inside the 16384 units of the map.
        for (int i = 0; i < 5000; ++i)
            add(tank, static_cast<float>(500 + i % 100 * 140), static_cast<float>(500 + i / 100 * 140),
                i % 10);
        run(100);
    }

    // Every tenth unit enters its next cell, and whoever has no route asks for one.
    void drive() {
        const std::uint32_t now = world.clock.tick++;
        // Unit i has its turn when the tick and i end in the same digit, so 500 of the 5,000 move
        // in a call.
        for (std::size_t i = now % 10; i < world.roster.units.size(); i += 10) {
            Unit& unit = world.roster.units[i];
            // The body leaves the ground while the unit still has its old position, and is stamped
            // again at the new one.
            groundUnstamp(world, unit);
            // Ten ticks go one cell east, the next ten one cell back: unit 3 moves at ticks 3 and
            // 13 and then stands where it began. Nobody drifts off the map, however long the
            // benchmark runs.
            unit.x += Fixed::fromInt(now / 10 % 2 == 0 ? 16 : -16);
            groundStamp(world, unit);
        }
    }
    void wish() {
        for (Unit& unit : world.roster.units) {
            // Whoever still waits keeps the old request; the others get exactly one blank order to
            // hang the new route on.
            if (pathPending(world, unit)) continue;
            unit.orders.assign(1, Order{});
            requestPath(world, unit, unit.x + away(), unit.z + away());
        }
    }
    // From -300 to 299 map units. The cast comes before the subtraction, which would wrap round in
    // unsigned numbers.
    Fixed away() { return Fixed::fromInt(static_cast<std::int32_t>(random() % 600) - 300); }

    std::mt19937 random{1};
};

void enterCells(benchmark::State& state) {
    Armies armies;
    armies.wish();
    // Requests and searches are worked on before the timing starts; the loop pays for the stamping
    // alone.
    for (int tick = 0; tick < 100; ++tick) paths::search(armies.world);
    for (auto _ : state) armies.drive();
}
BENCHMARK(enterCells)->Name("500_of_5000_units_enter_a_cell")->Unit(benchmark::kMicrosecond);

// Makes the plane that all later ones of its kind read, round 5,000 bodies that stand.
void firstSearch(benchmark::State& state) {
    Armies armies;
    for (auto _ : state) {
        // With the plane gone, each iteration has to build it again instead of finding the last
        // one.
        armies.world.terrain.searchPlanes.clear();
        WorldPathHost host(armies.world);
        host.prepare(1, Standing::GoRound);
        host.release(1);
    }
}
BENCHMARK(firstSearch)->Name("first_search_of_a_type")->Unit(benchmark::kMicrosecond);

void searchRoutes(benchmark::State& state) {
    Armies armies;
    armies.world.movement.pathService.workPerTick = static_cast<std::int32_t>(state.range(0));
    for (auto _ : state) {
        // Moving the bodies and asking for routes stays off the clock, so that the time is that of
        // the search.
        state.PauseTiming();
        armies.drive();
        armies.wish();
        state.ResumeTiming();
        paths::search(armies.world);
    }
}
// The argument is the work allowed per tick. Both budgets run for the same 600 ticks, so they meet
// equally long histories of moves and requests.
BENCHMARK(searchRoutes)
    ->Name("a_tick_of_route_searches")
    ->Unit(benchmark::kMicrosecond)
    ->Arg(1333)
    ->Arg(6000)
    ->Iterations(600);

}  // namespace
}  // namespace vh::sim

BENCHMARK_MAIN();
