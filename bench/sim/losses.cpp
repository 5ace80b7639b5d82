/*
 * Times two peaks of load in a demo match: the settling of all players' accounts at once, and the
 * sweeping away of a great many dead units. Each benchmark first brings the world into the state
 * that makes the work due, since one run of the work uses that state up.
 */
#include "sim/combat/death.h"
#include "sim/economy/settlement.h"
#include "sim/economy/stores.h"
#include "sim/world/units.h"
#include "tests/support/demo_match.h"

#include <benchmark/benchmark.h>
#include <chrono>

namespace vh {
namespace {

// All accounts fall due on the same tick.
void settleTenPlayers(benchmark::State& state) {
    test::DemoMatch match("alderbrook", 10);
    for (int owner = 0; owner < 10; ++owner) match.addRows("tartnk", 500, 70, 100, 100, 32, owner);
    for (auto _ : state) {
        // Settling moves the accounts on, so they are made due again before each iteration.
        for (sim::Player& player : match.world.roster.players) player.economy.nextSettleTick = 0;
        sim::economy::vhEconomyTick(match.world);
    }
}
BENCHMARK(settleTenPlayers)->Unit(benchmark::kMicrosecond);

// A commander's death can do this: 2,000 tanks leave 2,000 wrecks. Explosions are left out.
void loseTwoThousand(benchmark::State& state) {
    test::DemoMatch match("alderbrook");
    const auto ids = match.addRows("tartnk", 2000, 60, 100, 100, 40);
    for (int tick = 0; tick < 30; ++tick) match.world.tick();
    for (auto _ : state) {
        // Deaths happen in a copy. The match keeps its living tanks, and each iteration starts
        // from the same world.
        sim::World world(match.world);
        for (const std::int32_t id : ids) {
            sim::Unit& unit = *world.unit(id);
            unit.health = sim::Fixed();
            unit.death.deathCause = 1;
        }
        // The clock starts after the copy is made and the units are marked dead, and it stops
        // before the copy is destroyed; hence the manual time.
        const auto begin = std::chrono::steady_clock::now();
        for (const std::int32_t id : ids) sim::combat::sweepDeath(world, *world.unit(id), -1);
        state.SetIterationTime(
            std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count());
        state.counters["wrecks"] = static_cast<double>(world.combat.corpses.size());
    }
}
BENCHMARK(loseTwoThousand)->Unit(benchmark::kMillisecond)->UseManualTime();

}  // namespace
}  // namespace vh

BENCHMARK_MAIN();
