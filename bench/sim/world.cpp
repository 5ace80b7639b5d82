#include "demo/installation.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/terrain.h"
#include "tests/support/flat_world.h"

#include <benchmark/benchmark.h>
#include <fstream>
#include <random>
#include <unistd.h>

namespace vh {
namespace {

double residentMiB() {
    std::ifstream pages("/proc/self/statm");
    double all = 0, resident = 0;
    pages >> all >> resident;
    return resident * static_cast<double>(sysconf(_SC_PAGESIZE)) / (1 << 20);
}

// 5,000 tanks of the demo among 20,000 trees on a large map with 25 classes of movement.
struct Match : test::FlatWorld {
    explicit Match(int players) : FlatWorld(players, 1024) {
        const std::size_t cells = std::size_t{1024} * 1024;
        std::mt19937 random(1);
        std::vector<std::uint8_t> heights(cells);
        for (std::uint8_t& height : heights) height = static_cast<std::uint8_t>(50 + random() % 8);
        std::vector<std::uint16_t> codes(cells, sim::cell_code::empty);
        for (int tree = 0; tree < 20000; ++tree) codes[random() % cells] = sim::cell_code::blocker;
        sim::setTerrain(world.terrain, heights, 1024, 1024, 0, codes);
        world.terrain.features.resize(20000);

        const demo::Files files = demo::makeFiles("units");
        sim::UnitType& tank = type("tank");
        tank.script = std::make_shared<const cob::File>(cob::load(files.at("scripts/tartnk.cob"), "tartnk"));
        for (int i = 0; i < 25; ++i) {
            sim::UnitType& other = type("class" + std::to_string(10 + i));
            other.maxSlope = 12 + i;
            other.footprintX = other.footprintZ = 1 + i % 5;
        }
        sim::buildNavClasses(world.terrain, types);
        for (const auto& [name, each] : types) navFor(world.terrain, &each);

        for (int i = 0; i < 5000; ++i)
            add(tank, static_cast<float>(random() % 16000), static_cast<float>(random() % 16000),
                i % players);
        run(30);
    }
};

void idleTick(benchmark::State& state) {
    Match match(1);  // with enemies, lists of who sees whom come on top
    match.world.runtime.wantedWorkers = 0;
    for (auto _ : state) match.world.tick();
}
BENCHMARK(idleTick)->Unit(benchmark::kMicrosecond);

void digest(benchmark::State& state) {
    const Match match(10);
    for (auto _ : state) benchmark::DoNotOptimize(match.world.stateHash());
}
BENCHMARK(digest)->Unit(benchmark::kMillisecond);

void copy(benchmark::State& state) {
    const Match match(10);
    const double before = residentMiB();
    double after = 0;
    for (auto _ : state) {
        const sim::World made(match.world);
        if (after == 0) after = residentMiB();
    }
    state.counters["MiB"] = after - before;
}
BENCHMARK(copy)->Unit(benchmark::kMillisecond);

void keyframe(benchmark::State& state) {
    const Match match(10);
    const double before = residentMiB();
    double after = 0;
    for (auto _ : state) {
        const auto made = match.world.keyframe();
        if (after == 0) after = residentMiB();
    }
    state.counters["MiB"] = after - before;
}
BENCHMARK(keyframe)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vh

BENCHMARK_MAIN();
