#include "data/archives/installation.h"
#include "data/generator/generate.h"
#include "data/generator/harvest/cache.h"
#include "data/generator/terrain/sections.h"
#include "tests/support/data_set.h"

#include <benchmark/benchmark.h>

namespace {

using namespace vh::mapgen;

const vh::hpi::Vfs& demo() {
    static const vh::hpi::Vfs data = vh::hpi::mountRetailRoot(vh::test::demoInstallation(), {}, {});
    return data;
}

void generateMap(benchmark::State& state, const Params& recipe) {
    Result made = generate(recipe, demo());
    for (auto _ : state) made = generate(recipe, demo());
    state.counters["tiles"] = made.map.tileCount;
    state.counters["features"] =
        double(made.map.featureAt.size() - std::ranges::count(made.map.featureAt, vh::tnt::noFeature));
    state.counters["sea"] = made.map.seaLevel;
}

Params largest(std::uint8_t world) {
    return {.world = world,
            .width = 2048,
            .height = 2048,
            .players = 10,
            .trees = 200,
            .rocks = 200,
            .metal = 200,
            .water = 200,
            .hills = 200,
            .shoreline = 200,
            .islands = 200};
}

// Every map of a section world pays for this once, whatever its size.
void readGreenSections(benchmark::State& state) {
    const GameFiles files(demo());
    const Colours colours(files);
    for (auto _ : state)
        state.counters["sections"] = double(loadSections(worlds::green, files, colours).sections.size());
}

void cutLushLibrary(benchmark::State& state) {
    const GameFiles files(demo());
    for (auto _ : state) {
        clearHarvestCache();
        state.counters["pieces"] =
            double(harvest::library(worlds::lush, files, harvest::Edition::First)->pieces.size());
    }
}

BENCHMARK_CAPTURE(generateMap, green256, Params{})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(generateMap, green2048, largest(worlds::green))->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(generateMap, lava2048, largest(worlds::lava))->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(generateMap, lush2048, largest(worlds::lush))->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(generateMap, water2048, largest(worlds::water))->Unit(benchmark::kMillisecond);
BENCHMARK(readGreenSections)->Unit(benchmark::kMillisecond);
BENCHMARK(cutLushLibrary)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
