/*
 * Times single operations on a World with a crowd of tanks: a tick, the economy's settlement, many
 * deaths at once, the state hash, a copy and a keyframe. Each benchmark builds its own Match
 * before the timed loop, so the set-up stays out of the figures. A fixed seed lets runs of one
 * build start from the same land. State carries over between iterations unless the loop makes a
 * copy first.
 */
#include "demo/installation.h"
#include "sim/combat/death.h"
#include "sim/combat/hits.h"
#include "sim/economy/settlement.h"
#include "sim/economy/stores.h"
#include "sim/orders/entry.h"
#include "sim/planes/features.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/terrain.h"
#include "tests/support/flat_world.h"

#include <benchmark/benchmark.h>
#include <chrono>
#include <fstream>
#include <random>
#include <unistd.h>

namespace vh {
namespace {

// The second number in statm counts resident pages, so the first is read merely to get past it.
// 25,600 pages of 4,096 bytes give 100 MiB. If the file cannot be opened, the result is 0.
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
        // Draws may hit the same cell twice, so slightly fewer than 20,000 cells end up blocked.
        for (int tree = 0; tree < 20000; ++tree) codes[random() % cells] = sim::cell_code::blocker;
        sim::setTerrain(world.terrain, heights, 1024, 1024, 0, codes);
        world.terrain.features.resize(20000);

        const demo::Files files = demo::makeFiles("units");
        // This reference is used again after 25 more types have been made, so the container behind
        // type() has to keep its elements in place.
        sim::UnitType& tank = type("tank");
        tank.script = std::make_shared<const cob::File>(cob::load(files.at("scripts/tartnk.cob"), "tartnk"));
        // The slopes run from 12 to 36 without repeating, so no two of these types are alike: i =
        // 7 gives class17 with slope 19 and footprint 3.
        for (int i = 0; i < 25; ++i) {
            sim::UnitType& other = type("class" + std::to_string(10 + i));
            other.maxSlope = 12 + i;
            other.footprintX = other.footprintZ = 1 + i % 5;
        }
        sim::buildNavClasses(world.terrain, types);
        // Asks once for every type's grid, so that whatever a first request costs falls outside
        // the timed loops.
        for (const auto& [name, each] : types) navFor(world.terrain, &each);

        for (int i = 0; i < 5000; ++i)
            add(tank, static_cast<float>(random() % 16000), static_cast<float>(random() % 16000),
                i % players);
        run(30);
    }
};

void idleTick(benchmark::State& state) {
    Match match(1);  // with enemies, lists of who sees whom come on top
    // No helping threads: the figure is the work of one thread.
    match.world.runtime.wantedWorkers = 0;
    for (auto _ : state) match.world.tick();
}
BENCHMARK(idleTick)->Unit(benchmark::kMicrosecond);

// The accounts of ten players fall due on the same tick.
void settle(benchmark::State& state) {
    Match match(10);
    for (int player = 0; player < 10; ++player) sim::setStartResources(match.world, player, 1000, 1000);
    for (auto _ : state) {
        // Moves the clock on by hand, without playing the ticks between, so that each iteration
        // settles at a new time.
        match.world.clock.tick += 30;
        sim::economy::vhEconomyTick(match.world);
    }
}
BENCHMARK(settle)->Unit(benchmark::kMicrosecond);

// 2,000 tanks die at once and leave their wrecks; what their explosions do is measured with the shots.
void lose(benchmark::State& state) {
    Match match(10);
    sim::World& world = match.world;
    sim::features::setMapPlacementFeatures(
        world, std::vector<std::uint16_t>(std::size_t{1024} * 1024, sim::cell_code::empty), {}, {}, {});
    sim::FeatType wreck;
    wreck.name = "wreck";
    wreck.footprintX = wreck.footprintZ = 2;
    wreck.blocking = true;
    world.terrain.featTypes = {wreck};
    // 0 is the index of the wreck in the list assigned just above.
    world.terrain.corpseTypes["tank"] = 0;
    sim::orders::order(world, 1, 8000, 8000, false);  // whose search makes a plane that has to follow
    match.run(30);
    for (auto _ : state) {
        // Dying uses the world up, so each iteration starts from a fresh copy. Copying and dealing
        // the damage come before the clock is read, and the sweep alone is timed.
        sim::World dying(world);
        // Both loops dereference what unit() returns, so the ids 1000 to 2999 must all exist.
        for (int id = 1000; id < 3000; ++id)
            sim::combat::vhDamageRecord(dying, nullptr, *dying.unit(id), 600, 1);
        const auto begin = std::chrono::steady_clock::now();
        for (int id = 1000; id < 3000; ++id) sim::combat::sweepDeath(dying, *dying.unit(id));
        const std::chrono::duration<double> time = std::chrono::steady_clock::now() - begin;
        state.SetIterationTime(time.count());
        // Shows beside the time how many wrecks there really are, as a sweep that left none would
        // be cheaper.
        state.counters["wrecks"] = static_cast<double>(dying.combat.corpses.size());
    }
}
BENCHMARK(lose)->Unit(benchmark::kMillisecond)->UseManualTime();

void digest(benchmark::State& state) {
    const Match match(10);
    // Without DoNotOptimize the compiler could drop a hash that nobody reads.
    for (auto _ : state) benchmark::DoNotOptimize(match.world.stateHash());
}
BENCHMARK(digest)->Unit(benchmark::kMillisecond);

void copy(benchmark::State& state) {
    const Match match(10);
    const double before = residentMiB();
    double after = 0;
    for (auto _ : state) {
        const sim::World made(match.world);
        // Read while the first copy is still alive; 0 means not yet read. The copy's destructor
        // runs at the end of the body and so counts towards the time.
        if (after == 0) after = residentMiB();
    }
    state.counters["MiB"] = after - before;
}
BENCHMARK(copy)->Unit(benchmark::kMillisecond);

// Works like copy, with the keyframe held in `made` while the memory is read.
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
