#include "sim/combat/targets.h"

#include "sim/planes/spatial.h"
#include "tests/support/flat_world.h"

#include <benchmark/benchmark.h>

namespace vh {
namespace {

constexpr int rows = 50, columns = 50, spacing = 32;

// Two armies of 2,500 see each other and wait: face to face, where the front ranks have enemies in reach, or
// row among row, where everybody has two hundred.
struct Armies : test::FlatWorld {
    explicit Armies(bool mixed) : FlatWorld(2, 256) {
        world.rules.unitLimit = rows * columns;
        sim::UnitType& tank = type("tank");
        sim::Weapon gun;
        gun.defaultDamage = 30;
        gun.range = 250;
        gun.weaponVelocity = sim::Fixed::fromInt(10);
        gun.launchKind = 1;
        gun.flags = 1U << static_cast<unsigned>(sim::WeaponFlag::Ballistic) |
                    1U << static_cast<unsigned>(sim::WeaponFlag::Turret);
        tank.weapons = {gun, gun};
        tank.sightDistance = 300;
        for (int owner = 0; owner < 2; ++owner)
            for (int row = 0; row < rows; ++row)
                for (int column = 0; column < columns; ++column)
                    add(tank, static_cast<float>(400 + column * spacing),
                        static_cast<float>(400 + (mixed ? 2 * row + owner : owner * rows + row) * spacing),
                        owner)
                        .standing.moveOrder = 0;
        run(8);
    }
};

// One tick's share of all searches for targets: the sweep, and the scans of those who stand by.
void targetSearch(benchmark::State& state) {
    Armies armies(state.range(0) != 0);
    sim::World& world = armies.world;
    sim::spatial::rebuildUnitGrid(world);
    std::size_t first = 0;
    std::int64_t found = 0;
    for (auto _ : state) {
        sim::combat::listOwnedUnits(world);
        // They are to look anew each time.
        for (sim::Unit& unit : world.roster.units) unit.weapons.slotTarget = {};
        for (int player = 0; player < 2; ++player) sim::combat::tickFireSweep(world, player);
        constexpr std::size_t ticksBetweenScans = 10;
        for (std::size_t i = first++ % ticksBetweenScans; i < world.roster.units.size();
             i += ticksBetweenScans)
            found += sim::combat::retailHostScan(world, world.roster.units[i]) != 0;
    }
    state.counters["found"] =
        benchmark::Counter(static_cast<double>(found), benchmark::Counter::kAvgIterations);
}
BENCHMARK(targetSearch)->ArgName("mixed")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace vh

BENCHMARK_MAIN();
