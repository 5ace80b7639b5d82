// What a big battle has in the air, and the end of an army that stood close together.

#include "sim/combat/shots.h"

#include "sim/combat/hits.h"
#include "sim/planes/terrain.h"
#include "tests/support/flat_world.h"

#include <benchmark/benchmark.h>
#include <random>

namespace vh::sim {
namespace {

constexpr std::int32_t side = 512;

struct Battle : test::FlatWorld {
    Battle(std::int32_t units, std::int32_t gap) : FlatWorld(10, side) {
        UnitType& tank = type("tank");
        tank.footprintX = tank.footprintZ = 2;
        tank.modelTop = 20 << 16;
        tank.maxDamage = 32767;
        const std::int32_t columns = 80;
        for (std::int32_t i = 0; i < units; ++i)
            add(tank, static_cast<float>(500 + i % columns * gap),
                static_cast<float>(500 + i / columns * gap), i % 10);
        run(1);
        shell.flags = 1U << static_cast<unsigned>(WeaponFlag::Ballistic);
        missile.flags = 1U << static_cast<unsigned>(WeaponFlag::Guidance);
        for (Weapon* const weapon : {&shell, &missile, &laser}) {
            weapon->defaultDamage = 1;
            weapon->weaponVelocity = Fixed::fromInt(8);
            weapon->turnRate = 500;
        }
        shell.areaOfEffect = 64;
        blast.areaOfEffect = 200;
        blast.defaultDamage = 10;
    }

    // As soon as one has hit something, another is fired.
    void fillTheAir(std::size_t count) {
        auto& shots = world.combat.projectiles;
        while (shots.size() < count) {
            const auto number = shots.size();
            Projectile& shot = shots.emplace_back();
            const auto from = random() % world.roster.units.size(), to = random() % world.roster.units.size();
            const Unit &gun = world.roster.units[from], &target = world.roster.units[to];
            shot.weapon = number % 2 == 0 ? &shell : number % 4 == 1 ? &missile : &laser;
            shot.vhBallistic = shot.weapon == &shell;
            shot.vhSelfProp = shot.weapon == &missile;
            shot.vhLineOfSight = shot.weapon == &laser;
            shot.x = gun.x;
            shot.y = Fixed::fromInt(75);
            shot.z = gun.z;
            shot.steerHeading = static_cast<Bam>(random());
            shot.vx = Fixed::fromRaw(static_cast<std::int32_t>(random() % 1000000) - 500000);
            shot.vy = Fixed::fromInt(shot.vhBallistic ? 5 : 0);
            shot.vz = Fixed::fromRaw(static_cast<std::int32_t>(random() % 1000000) - 500000);
            shot.life = neverTick;
            shot.endTick = world.clock.tick + 200;
            shot.ownerPlayer = gun.owner;
            shot.shooterId = gun.id;
            shot.targetId = target.id;
        }
    }

    Weapon shell, missile, laser, blast;
    std::mt19937 random{1};
};

void flyShots(benchmark::State& state) {
    Battle battle(5000, 70);
    for (auto _ : state) {
        state.PauseTiming();
        battle.world.runtime.tickOpen = false;
        battle.world.openTick();
        ++battle.world.clock.tick;
        battle.fillTheAir(10000);
        state.ResumeTiming();
        combat::tickProjectiles(battle.world);
    }
}
BENCHMARK(flyShots)->Unit(benchmark::kMillisecond)->Iterations(300);

void explodeTogether(benchmark::State& state) {
    Battle battle(2000, 36);
    for (auto _ : state) {
        state.PauseTiming();
        battle.world.runtime.tickOpen = false;
        battle.world.openTick();
        for (const Unit& unit : battle.world.roster.units)
            battle.world.combat.deathBlasts.push_back({.weapon = &battle.blast,
                                                       .x = unit.x,
                                                       .y = unit.groundHeight,
                                                       .z = unit.z,
                                                       .owner = unit.owner});
        state.ResumeTiming();
        combat::applyDeathBlasts(battle.world);
    }
}
BENCHMARK(explodeTogether)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vh::sim

BENCHMARK_MAIN();
