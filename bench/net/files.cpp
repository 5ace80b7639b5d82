/*
 * Measures the loading of a replay file and the hashing, decoding and building of a map package.
 * The replay is made up, written to a temporary folder and then read back in each pass. The three
 * map benchmarks share one package, built when the first of them asks for it, and each shows its
 * size as a counter.
 */
#include "data/archives/installation.h"
#include "data/archives/play_data.h"
#include "net/link/crypto.h"
#include "net/packages/map_building.h"
#include "net/packages/map_package.h"
#include "net/replays/replay_file.h"
#include "net/replays/replay_writer.h"
#include "tests/support/data_set.h"
#include "tests/support/temp_folder.h"

#include <benchmark/benchmark.h>

namespace {

using namespace vh;
using namespace vh::net;

// An hour of a lively match: 108,000 ticks, most of them with two commands.
void loadReplayOfAnHour(benchmark::State& state) {
    Recording match;
    for (std::uint32_t tick = 0; tick < 108000; ++tick) {
        Writer bundle;
        // Every twentieth tick is empty, which leaves 102,600 ticks with two commands each.
        putBundle(bundle, tick, std::vector<Command>(tick % 20 == 0 ? 0 : 2), {});
        match.add(bundle.payload);
        // One check in 30 ticks, 3,600 in all.
        if (tick % 30 == 0) match.checks.push_back({tick, tick, tick});
    }
    const test::TempFolder folder;
    ReplayWriter writer;
    writer.open(folder.path, {}, 1, 1);
    writer.append(match);
    const std::filesystem::path file = writer.finish();
    for (auto _ : state) {
        // A fresh object for each pass, so nothing loaded earlier is left in it.
        ReplayFile replay;
        if (!loadReplayFile(file, replay)) return state.SkipWithError("the replay does not load");
        state.counters["ticks"] = static_cast<double>(replay.bundles.size());
    }
    state.counters["MB"] = static_cast<double>(std::filesystem::file_size(file)) / 1e6;
}
BENCHMARK(loadReplayOfAnHour)->Unit(benchmark::kMillisecond);

// The initialisers run in the order of declaration, and each uses the members above it: name
// searches data, and package is built from both. Keep that order.
struct LargestMap {
    hpi::Vfs data = hpi::mountRetailRoot(test::demoInstallation(), {}, {});
    // Compares the maps by the size of the file that the second half of each pair names, and keeps
    // the first half, the map's name. The list must not be empty.
    std::string name = std::ranges::max(hpi::listMaps(data), {}, [this](const auto& map) {
                           return data.sizeOf(map.second);
                       }).first;
    maps::PackagePtr package = maps::build(data, name);
};

// The map is built once, at the first call, which the callers make before their timed loops. The
// counters belong to one benchmark's state, so they are set at each call.
const LargestMap& largestMap(benchmark::State& state) {
    static const LargestMap map;
    state.counters["MB"] = static_cast<double>(map.package->bytes.size()) / 1e6;
    state.counters["files"] = static_cast<double>(map.package->files->size());
    return map;
}

// The floor for the two below.
void hashLargestMap(benchmark::State& state) {
    const LargestMap& map = largestMap(state);
    for (auto _ : state) benchmark::DoNotOptimize(crypto::sha256(map.package->bytes));
}
BENCHMARK(hashLargestMap)->Unit(benchmark::kMillisecond);

void decodeLargestMap(benchmark::State& state) {
    const LargestMap& map = largestMap(state);
    maps::PackagePtr decoded;
    for (auto _ : state) {
        // Freeing the last result and copying the bytes stay outside the timing. The copy is
        // needed in each pass because decode() is handed the buffer for good.
        state.PauseTiming();
        decoded.reset();
        Bytes received = maps::largeCopy(map.package->bytes);
        state.ResumeTiming();
        decoded = maps::decode(std::move(received), map.package->digest);
    }
}
BENCHMARK(decodeLargestMap)->Unit(benchmark::kMillisecond);

void buildLargestMap(benchmark::State& state) {
    const LargestMap& map = largestMap(state);
    // The archives are already mounted, so their mounting is not part of the figure.
    for (auto _ : state) benchmark::DoNotOptimize(maps::build(map.data, map.name));
}
BENCHMARK(buildLargestMap)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
