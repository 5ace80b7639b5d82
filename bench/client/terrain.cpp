#include "client/terrain/chunk_composer.h"
#include "tests/support/client/noise_map.h"

#include <benchmark/benchmark.h>

namespace {

using namespace vh;

// A chunk in the middle of a map with 27,000 tiles, whose sections and mips are cached.
void composeChunk(benchmark::State& state) {
    const hpi::Vfs data = test::noiseData();
    const tnt::Map map = test::noiseMap(96, 96, 27'000);
    terrain::Compositor compositor(data);
    compositor.setMapTiles(map);
    terrain::ChunkComposer composer(compositor);
    const auto compose = [&] {
        terrain::ChunkJob job(map, {int(state.range(0)), 1, 1});
        composer.compose(job);
        return job.texels ? job.bytes() : 0;
    };
    state.counters["bytes"] = double(compose());
    for (auto _ : state) benchmark::DoNotOptimize(compose());
}
BENCHMARK(composeChunk)->ArgName("mip")->Arg(0)->Arg(2)->Unit(benchmark::kMillisecond);

// The cache holds 32,768 sections. Beyond that each new one pushes an old one out, which must not need a
// search.
void composeSections(benchmark::State& state) {
    const hpi::Vfs data = test::noiseData();
    const tnt::Map map = test::noiseMap(2, 2, int(state.range(0)));
    terrain::Compositor compositor(data);
    compositor.setMapTiles(map);
    compositor.setBudget(128 * terrain::mib, 112 * terrain::mib, 0);
    for (auto _ : state) {
        compositor.clear();
        for (int tile = 0; tile < map.tileCount; ++tile) compositor.sectionImage(tile);
    }
    state.counters["cachedMiB"] = double(compositor.cachedBytes() / terrain::mib);
}
BENCHMARK(composeSections)->Arg(32'768)->Arg(65'536)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
