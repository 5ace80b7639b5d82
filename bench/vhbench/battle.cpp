#include "bench/vhbench/battle.h"

#include "bench/vhbench/march_data.h"
#include "data/archives/sides.h"
#include "sim/planes/nav_classes.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/registry_setup.h"
#include "sim/types/type_registry.h"
#include "sim/units/units.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cinttypes>
#include <cstdio>
#include <string>
#include <vector>

namespace vh::bench {
namespace {

using namespace vh::sim;

constexpr int seats = 10;

MatchConfig matchOf(const Scene& battle, const hpi::Vfs& data, int engineers) {
    MatchConfig config;
    config.dataSet = &data;
    config.mapName = marchMap;
    config.trueLineOfSight = true;
    config.startingArmy = config.startingArmyAtOnce = true;
    config.startMetal = config.startEnergy = 100'000;
    config.seed = 1;
    if (battle.rirozo) config.pathfinding = PathfindingMode::Rirozo;
    for (int seat = 0; seat < seats; ++seat) config.slots.push_back({.active = true, .team = seat % 2});
    // An army takes 95 of 100 places.
    config.unitCap = ((battle.units / seats - engineers) * 100 + 94) / 95;
    return config;
}

// Behind each army, whose leader is one of them.
void addEngineers(World& world, const UnitType& type, const std::vector<MapPoint>& homes, int each) {
    const NavGrid& grid = navFor(world.terrain, &type);
    constexpr int columns = 20, apart = 2;
    for (int seat = 0; seat < seats; ++seat) {
        const auto [x, z] = homes[static_cast<std::size_t>(seat)];
        const Cell first{static_cast<std::int32_t>(x) / 16 - columns, static_cast<std::int32_t>(z) / 16 - 3};
        int left = each - 1;
        for (int place = 0; left > 0; ++place) {
            const Cell cell{first.x + place % columns * apart, first.z - place / columns * apart};
            if (!grid.fits(cell, type.footprintX)) continue;
            units::spawn(world, &type, static_cast<float>(cell.x * 16), static_cast<float>(cell.z * 16), 0.0f,
                         seat, true);
            --left;
        }
    }
}

// Tanks and engineers go to and fro between their own home and that of the army next to them.
std::vector<net::Command> nextCommands(const World& world, const std::vector<MapPoint>& homes) {
    std::vector<net::Command> commands;
    for (const Unit& unit : world.roster.units) {
        if (!unit.alive() || !unit.orders.empty() || unit.type->name == "tarart") continue;
        const auto seat = static_cast<std::size_t>(unit.owner);
        const MapPoint goal = homes[(seat + 5) % seats];
        net::Command& command = commands.emplace_back();
        command.type = unit.type->builder != 0 ? net::Cmd::Patrol : net::Cmd::AttackMove;
        command.player = static_cast<std::uint8_t>(unit.owner);
        command.unit = unit.id;
        command.x = goal.first;
        command.z = goal.second;
    }
    return commands;
}

}  // namespace

void runBattle(const Scene& battle) {
    const hpi::Vfs data = battleData();
    sides::load(data);
    TypeRegistry types;
    setupRegistry(types, data);

    World world;
    world.runtime.wantedWorkers = battle.workers;
    const int engineers = std::max(battle.units / seats / 10, 1);
    const std::vector<MapPoint> homes = setupMatch(world, types, matchOf(battle, data, engineers));
    addEngineers(world, *types.find("tareng"), homes, engineers);

    TickClock clock;
    std::size_t inTheAir = 0;
    std::uint32_t firedBefore = 0;
    const int warmUp = battle.ticks / 3;
    for (int tick = 0; tick < battle.ticks; ++tick) {
        if (tick == warmUp) {
            clock.beginAnew();
            inTheAir = 0;
            firedBefore = world.combat.shotSerial;
        }
        clock.play(world, types, bundleOf(world, nextCommands(world, homes)));
        inTheAir += world.combat.projectiles.size();
    }
    const auto alive = std::ranges::count_if(world.roster.units, &Unit::alive);
    std::printf(
        "mean %.2f ms, worst %.2f ms, %d of %d units alive, %u shots fired, %d in the air (processor time "
        "%.2f "
        "and %.2f ms)\n",
        clock.wall.sum / clock.ticks, clock.wall.worst, static_cast<int>(alive), battle.units,
        world.combat.shotSerial - firedBefore, static_cast<int>(inTheAir) / clock.ticks,
        clock.processor.sum / clock.ticks, clock.processor.worst);
    std::printf("digest %016" PRIx64 "\n", world.stateHash());
}

}  // namespace vh::bench
