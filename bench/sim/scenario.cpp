// One evaluation of a scenario in which each of ten players asks a hundred times what stands in a region.

#include "data/scenarios/crt.h"
#include "sim/scenario/scenario_script.h"
#include "sim/types/type_registry.h"
#include "tests/support/flat_world.h"

#include <benchmark/benchmark.h>
#include <random>

namespace vh::sim {
namespace {

constexpr int players = 10, unitCount = 5000, tests = 100, cells = 512;

// A hundred overlapping regions, each shifted by 3 and 2 from the last. Region 99 spans 297 to 497
// and 198 to 398, inside the 512 cells. Each has a rule with one condition and no actions, so
// firing changes nothing in the world.
crt::Scenario regionTests() {
    crt::Scenario file;
    file.ruleLists.resize(1);
    for (int i = 0; i < tests; ++i) {
        const std::string name = "Region " + std::to_string(i);
        file.regions.push_back({name, i * 3, i * 2, i * 3 + 200, i * 2 + 200});
        file.ruleLists[0].push_back(
            {{{static_cast<int>(crt::ConditionCode::UnitsInRegionAbove), {"75", "", name}}}, {}});
    }
    return file;
}

void evaluation(benchmark::State& state) {
    test::FlatWorld flat(players, cells);
    std::minstd_rand random(3);
    // In map units: 512 cells of 16 are 8192.
    const auto anywhere = [&] { return static_cast<float>(random() % (cells * 16)); };
    for (int i = 0; i < unitCount; ++i) {
        // Two declarations fix the order of the draws, which function arguments would leave open.
        const float x = anywhere(), z = anywhere();
        flat.add(flat.type("tank"), x, z, i % players);
    }
    const TypeRegistry types;
    // The mask is 1023: bits 0 to 9, one for each player.
    ScenarioScript script = scenario::scriptFor(flat.world, regionTests(), types, (1 << players) - 1);
    double fired = 0;
    // Counts by reference, so the total survives the move of the script into the world.
    script.traceHook = [&](int, int, int, int, const crt::Rule*) { ++fired; };
    scenario::setScenario(flat.world, std::move(script));
    for (auto _ : state)
        for (int tick = 0; tick < 30; ++tick) scenario::stepScenario(flat.world);
    state.counters["groups that fired"] = {fired, benchmark::Counter::kAvgIterations};
}
BENCHMARK(evaluation)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vh::sim

BENCHMARK_MAIN();
