// What the navigator's tick costs when 5,000 units have arrived and stand.

#include "sim/navigator/navigator.h"
#include "sim/orders/entry.h"
#include "sim/world/navigator/navigator_state.h"
#include "tests/support/navigator/scene.h"

#include <benchmark/benchmark.h>

namespace vh::sim {
namespace {

void rest(benchmark::State& state) {
    test::NavScene scene;
    World& world = scene.world;
    // The goals are shifted by the same 16 along x, so no two units are sent to one spot unless
    // they started there.
    for (const std::int32_t id : scene.addArmy(scene.tank(), 5000, 71, {10, 10}))
        orders::order(world, id, scene.unit(id).x.toFloat() + 16, scene.unit(id).z.toFloat(), false);
    // Runs 300 ticks untimed, so that the loop starts after the march.
    scene.run(300);
    for (auto _ : state) {
        // Each pass must be a new tick, and nothing else here advances the clock.
        ++world.clock.tick;
        nav::tick(world);
    }
    state.counters["anchors"] = static_cast<double>(world.navigator->core.anchors.size());
    state.counters["members"] = static_cast<double>(world.navigator->core.members.size());
}
BENCHMARK(rest)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace vh::sim

BENCHMARK_MAIN();
