#include "sim/sight/views.h"
#include "sim/sight/visibility.h"
#include "sim/world/sight_tables.h"
#include "tests/support/flat_world.h"

#include <benchmark/benchmark.h>
#include <random>

namespace vh {
namespace {

// Ten players of 500 units in two teams, all over a large map; each has 50 radars and 20 units that can
// cloak.
struct Eyes : test::FlatWorld {
    Eyes() : FlatWorld(10, 1024) {
        auto tables = std::make_shared<sim::RetailSightTables>(*sim::retailDefaultSightTables());
        for (int radius = 1; radius <= 18; ++radius) tables->rayTables.push_back(sim::retailRimRays(radius));
        world.sight.sightTables = tables;
        world.rules.trueLineOfSight = true;
        world.runtime.wantedWorkers = 0;
        for (int i = 0; i < 10; ++i) world.roster.players[static_cast<std::size_t>(i)].team = i % 2;

        sim::UnitType& tank = type("tank");
        sim::UnitType& radar = type("radar");
        radar.radarDistance = 1500;
        radar.isTargetingUpgrade = true;
        sim::UnitType& spy = type("spy");
        spy.cloakCost = 10;
        spy.minCloakDistance = 80;
        for (sim::UnitType* each : {&tank, &radar, &spy})
            each->sightDistance = 250, each->modelTop = 20 << 16;

        std::minstd_rand random(3);
        for (int i = 0; i < 5000; ++i) {
            const int kind = i / 10 % 100;
            add(kind < 10   ? radar
                : kind < 14 ? spy
                            : tank,
                static_cast<float>(random() % 16384), static_cast<float>(random() % 16384), i % 10)
                .activated = true;
        }
        run(8);
    }
};

void allVisibleLists(benchmark::State& state) {
    Eyes eyes;
    for (auto _ : state) sim::sight::rebuildVisibleLists(eyes.world, 0x3FF);
    state.counters["seen"] = static_cast<double>(eyes.world.roster.players[0].visibleEnemies.size());
    state.counters["by radar"] = static_cast<double>(eyes.world.roster.players[0].radarTargets.size());
}
BENCHMARK(allVisibleLists)->Unit(benchmark::kMicrosecond);

void cloaks(benchmark::State& state) {
    Eyes eyes;
    for (auto _ : state) sim::sight::tickCloakProximity(eyes.world);
}
BENCHMARK(cloaks)->Unit(benchmark::kMicrosecond);

// One in twelve reaches another cell, as on a march.
void viewsOfMovingUnits(benchmark::State& state) {
    Eyes eyes;
    int turn = 0;
    for (auto _ : state) {
        ++turn;
        for (std::size_t i = static_cast<std::size_t>(turn % 12); i < 5000; i += 12) {
            sim::Unit& unit = eyes.world.roster.units[i];
            unit.x = sim::Fixed::fromInt((unit.x.floorInt() + 32) % 16384);
        }
        sim::sight::updateNavigationExploration(eyes.world);
    }
}
BENCHMARK(viewsOfMovingUnits)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace vh

BENCHMARK_MAIN();
