// What the navigator costs: its tick when 5,000 units have arrived, and the steps of a crowd on the march.

#include "sim/navigator/navigator.h"
#include "sim/orders/entry.h"
#include "sim/world/navigator/navigator_state.h"
#include "tests/support/navigator/scene.h"

#include <benchmark/benchmark.h>
#include <cstdint>
#include <cstdlib>

namespace {
std::int64_t allocations = 0;
}

// Replaces the operator for the whole program, so allocations inside the navigator are counted
// too. The memory comes from malloc, which is why the deletes below must use free.
[[gnu::noinline]] void* operator new(std::size_t bytes) {
    ++allocations;
    return std::malloc(bytes);
}
[[gnu::noinline]] void operator delete(void* block) noexcept { std::free(block); }
[[gnu::noinline]] void operator delete(void* block, std::size_t) noexcept { std::free(block); }

namespace vh::sim {
namespace {

void rest(benchmark::State& state) {
    test::NavScene scene;
    World& world = scene.world;
    // Each unit gets a goal 16 further along x from its own place, so the army keeps its
    // formation.
    for (const std::int32_t id : scene.addArmy(scene.tank(), 5000, 71, {10, 10}))
        orders::order(world, id, scene.unit(id).x.toFloat() + 16, scene.unit(id).z.toFloat(), false);
    // The march takes place here, before the timing starts.
    scene.run(300);
    for (auto _ : state) {
        // nav::tick() is called directly, so the clock has to be moved by hand.
        ++world.clock.tick;
        nav::tick(world);
    }
    state.counters["anchors"] = static_cast<double>(world.navigator->core.anchors.size());
    state.counters["members"] = static_cast<double>(world.navigator->core.members.size());
}
BENCHMARK(rest)->Unit(benchmark::kMicrosecond);

void steps(benchmark::State& state) {
    test::NavScene scene;
    World& world = scene.world;
    scene.send(scene.addArmy(scene.tank(), 500, 20, {10, 90}), {210, 128});
    scene.run(120);
    std::int64_t allocated = 0, moving = 0;
    for (auto _ : state) {
        ++world.clock.tick;
        nav::tick(world);
        // Read after nav::tick(), so that only allocations made in the moves are counted.
        const std::int64_t before = allocations;
        for (Unit& unit : world.roster.units) {
            nav::move(world, unit, unit.maxSpeed);
            // Adds one for each unit with a speed above zero; the counter below averages this over
            // the passes.
            moving += unit.speed > Fixed();
        }
        allocated += allocations - before;
    }
    state.counters["moving"] = {static_cast<double>(moving), benchmark::Counter::kAvgIterations};
    state.counters["allocations"] = {static_cast<double>(allocated), benchmark::Counter::kAvgIterations};
}
// The crowd moves on with each pass, so the fixed number decides which part of the march is
// measured: the 900 ticks that follow the first 120.
BENCHMARK(steps)->Iterations(900)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace vh::sim

BENCHMARK_MAIN();
