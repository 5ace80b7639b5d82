#include "bench/vhbench/march.h"

#include "base/digest.h"
#include "bench/vhbench/live_memory.h"
#include "bench/vhbench/march_data.h"
#include "data/archives/sides.h"
#include "net/wire/bundle.h"
#include "sim/core/trig.h"
#include "sim/planes/nav_classes.h"
#include "sim/setup/commands.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/registry_setup.h"
#include "sim/types/type_registry.h"
#include "sim/world/world.h"

#include <algorithm>
#include <chrono>
#include <cinttypes>
#include <cstdio>
#include <ctime>
#include <stdexcept>
#include <string>
#include <vector>

namespace vh::bench {
namespace {

using namespace vh::sim;

constexpr int seats = 10;

MatchConfig matchOf(const March& march, const hpi::Vfs& data) {
    MatchConfig config;
    config.dataSet = &data;
    config.mapName = marchMap;
    config.trueLineOfSight = true;
    config.startingArmy = config.startingArmyAtOnce = true;
    config.seed = 1;
    for (int seat = 0; seat < seats; ++seat) config.slots.push_back({.active = true, .team = seat / 5});
    // An army takes 95 of 100 places, and the leader is a tank as well.
    const int army = march.units / seats - 1;
    config.unitCap = (army * 100 + 94) / 95;
    return config;
}

constexpr std::int32_t wayCells = 18;

// Whether a tank gets there without a bend.
bool isOpen(const World& world, const Unit& unit, Bam direction) {
    const NavGrid& grid = navFor(world.terrain, unit.type);
    for (std::int32_t away = 1; away <= wayCells; ++away) {
        const Cell cell{(unit.x.floorInt() + (sinTable(direction) * away >> 9)) >> 4,
                        (unit.z.floorInt() + (cosTable(direction) * away >> 9)) >> 4};
        if (!grid.fits(cell, unit.type->footprintX + 1)) return false;
    }
    return true;
}

// An army that stands shoulder to shoulder gets nowhere: it spreads out first, and from then on all of it
// drives away from where it started, around what is in the way.
net::Command sendOn(const World& world, const Unit& unit, const MapPoint& home) {
    constexpr float spread = 2.5f;
    net::Command command;
    command.player = static_cast<std::uint8_t>(unit.owner);
    command.unit = unit.id;
    const auto x = unit.x.toFloat(), z = unit.z.toFloat();
    const float awayX = x - home.first, awayZ = z - home.second;
    if (world.clock.tick == 0) {
        command.x = home.first + awayX * spread;
        command.z = home.second + awayZ * spread;
        return command;
    }
    const Bam ahead = retailDirection(static_cast<std::int64_t>(awayX), static_cast<std::int64_t>(awayZ));
    Bam direction = ahead;
    for (int turn = 1; turn <= 32 && !isOpen(world, unit, direction); ++turn)
        direction = static_cast<Bam>(ahead + (turn % 2 != 0 ? turn : -turn) * 0x400);
    command.x = x + static_cast<float>(sinTable(direction) * wayCells >> 9);
    command.z = z + static_cast<float>(cosTable(direction) * wayCells >> 9);
    return command;
}

// What the server would send for the next tick.
Bytes nextBundle(const World& world, const std::vector<MapPoint>& homes) {
    std::vector<net::Command> commands;
    for (const Unit& unit : world.roster.units)
        if (unit.orders.empty())
            commands.push_back(sendOn(world, unit, homes[static_cast<std::size_t>(unit.owner)]));
    net::Writer writer;
    net::putBundle(writer, world.clock.tick, commands, {});
    return std::move(writer.payload);
}

void play(World& world, const TypeRegistry& types, const Bytes& encoded) {
    net::Reader reader(encoded);
    std::uint32_t tick = 0;
    net::Bundle bundle;
    if (!net::getBundle(reader, tick, bundle, true) || tick != world.clock.tick)
        throw std::logic_error("the commands of tick " + std::to_string(world.clock.tick) + " are damaged");
    for (const net::Command& command : bundle.commands) applyCommand(world, types, command);
    world.tick();
}

// Counts units that stand on another cell than two seconds before. Their speeds do not tell: whoever pushes
// against a tree keeps some.
class Movers {
  public:
    static constexpr int interval = 60;

    void look(const World& world) {
        const auto& units = world.roster.units;
        cells.resize(units.size());
        for (std::size_t i = 0; i < units.size(); ++i) {
            const Cell cell{units[i].x.floorInt() >> 4, units[i].z.floorInt() >> 4};
            moved += cells[i] != cell;
            cells[i] = cell;
        }
        ++looks;
    }
    void beginAnew() { moved = looks = 0; }
    std::int64_t average() const { return moved / std::max<std::int64_t>(looks, 1); }

  private:
    std::vector<Cell> cells;
    std::int64_t moved = 0, looks = 0;
};

struct Figures {
    double sum = 0, worst = 0;

    void add(double milliseconds) {
        sum += milliseconds;
        worst = std::max(worst, milliseconds);
    }
};

std::uint64_t measure(const March& march, const hpi::Vfs& data, const TypeRegistry& types,
                      std::int32_t workPerTick) {
    World world;
    world.runtime.wantedWorkers = march.workers;
    const std::vector<MapPoint> homes = setupMatch(world, types, matchOf(march, data));
    if (world.roster.units.size() != static_cast<std::size_t>(march.units))
        throw std::runtime_error("the map has room for " + std::to_string(world.roster.units.size()) +
                                 " units only");
    world.movement.pathService.workPerTick = workPerTick;

    using Clock = std::chrono::steady_clock;
    Figures wall, processor;
    Movers movers;
    std::int64_t liveBefore = 0;
    const int warmUp = march.ticks / 3;
    for (int tick = 0; tick < march.ticks; ++tick) {
        if (tick == warmUp) {
            wall = processor = {};
            movers.beginAnew();
            liveBefore = liveBytes();
        }
        const Bytes bundle = nextBundle(world, homes);
        const Clock::time_point begin = Clock::now();
        const std::clock_t used = std::clock();
        play(world, types, bundle);
        processor.add(static_cast<double>(std::clock() - used) * 1000 / CLOCKS_PER_SEC);
        wall.add(std::chrono::duration<double, std::milli>(Clock::now() - begin).count());
        if (tick % Movers::interval == 0) movers.look(world);
    }
    const int measured = march.ticks - warmUp;
    std::printf(
        "search work %d: mean %.2f ms, worst %.2f ms, %d of %d units in motion (processor time %.2f and "
        "%.2f ms, live memory %+d KiB)\n",
        workPerTick, wall.sum / measured, wall.worst, static_cast<int>(movers.average()), march.units,
        processor.sum / measured, processor.worst, static_cast<int>((liveBytes() - liveBefore) / 1024));
    std::fflush(stdout);
    return world.stateHash();
}

}  // namespace

void run(const March& march) {
    const hpi::Vfs data = marchData();
    sides::load(data);
    TypeRegistry types;
    setupRegistry(types, data);

    Digest digest;
    for (const std::int32_t workPerTick : {6000, 1333})
        digest.absorb(measure(march, data, types, workPerTick));
    std::printf("digest %016" PRIx64 "\n", digest.value());
}

}  // namespace vh::bench
