/*
 * Times the weapon step of a battle in which neighbouring tanks of two players aim at each other.
 * The timed part calls the slot weapons of all units; with the clock paused, the shots are counted
 * and removed, the tick is advanced by hand, and targets, reload times and scripts are prepared
 * for the next round.
 */
#include "sim/combat/firing.h"

#include "data/archives/installation.h"
#include "sim/setup/registry_setup.h"
#include "sim/types/type_registry.h"
#include "sim/units/slots.h"
#include "sim/units/unit_scripts.h"
#include "tests/support/data_set.h"
#include "tests/support/flat_world.h"

#include <benchmark/benchmark.h>

namespace vh {
namespace {

// 5,000 tanks of the demo, each with an enemy in reach. Their scripts run between the ticks that are timed.
void gunsOfABattle(benchmark::State& state) {
    const hpi::Vfs data = hpi::mountRetailRoot(test::demoInstallation(), {}, {});
    sim::TypeRegistry types;
    sim::setupRegistry(types, data);
    test::FlatWorld flat(2, 512);
    sim::World& world = flat.world;
    constexpr int columns = 100, rows = 50;
    // Owners alternate along a row, where tanks stand 40 units apart, so a neighbour is an enemy.
    for (int i = 0; i < columns * rows; ++i)
        flat.add(*types.find("tartnk"), static_cast<float>(200 + i % columns * 40),
                 static_cast<float>(200 + i / columns * 100), i % 2);

    std::size_t shots = 0;
    for (auto _ : state) {
        for (sim::Unit& unit : world.roster.units) sim::combat::tickSlotWeapons(world, unit);

        state.PauseTiming();
        shots += world.combat.projectiles.size();
        // Counted first, then dropped: projectiles never fly or hit, and the battle keeps its
        // 5,000 tanks.
        world.combat.projectiles.clear();
        world.openTick();
        world.runtime.tickOpen = false;
        ++world.clock.tick;
        for (sim::Unit& unit : world.roster.units) {
            // Units pair up as 1 with 2, 3 with 4, and so on. The target is set anew each round.
            sim::setSlotTarget(unit, 0, unit.id % 2 == 0 ? unit.id - 1 : unit.id + 1);
            // The world's own tick is not run here, so the reload has to be counted down by hand.
            if (unit.weapons.reloadLeft[0] > 0) --unit.weapons.reloadLeft[0];
            sim::tickUnitScript(world, unit);
        }
        state.ResumeTiming();
    }
    // Averaged over the iterations: shots a tick.
    state.counters["shots"] =
        benchmark::Counter(static_cast<double>(shots), benchmark::Counter::kAvgIterations);
}
BENCHMARK(gunsOfABattle)->Unit(benchmark::kMicrosecond)->Iterations(300);

}  // namespace
}  // namespace vh

BENCHMARK_MAIN();
