/*
 * Plays a battle of ten armies and prints its cost and outcome. The data set is made to fit the
 * size of the armies, the match set-up returns the homes, and Armies fills the field around them.
 * Then each tick turns the standing orders of idle drivers into a bundle, plays it and lets Movers
 * look at the result. The first third of the ticks is played but not counted. The data set and the
 * type registry have to outlive the match, which refers to both.
 */
#include "bench/vhbench/battle.h"

#include "bench/vhbench/march_data.h"
#include "bench/vhbench/movers.h"
#include "data/archives/sides.h"
#include "sim/planes/bodies.h"
#include "sim/planes/nav_classes.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/registry_setup.h"
#include "sim/types/type_registry.h"
#include "sim/units/units.h"
#include "sim/world/world.h"

#include <algorithm>
#include <array>
#include <cinttypes>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <numbers>
#include <tuple>
#include <vector>

namespace vh::bench {
namespace {

using namespace vh::sim;

// Has to be twice an odd number: seats s and s + 5 face each other, and teams go by odd and even,
// so opposite armies are enemies.
constexpr int seats = 10;

// An army is a square of strips that run towards the enemy. Each rank of a strip has five who drive and then
// four guns, with a free cell beside everybody.
constexpr int driversAbreast = 5, driverCells = 3, gunsAbreast = 4, gunCells = 4, rankCells = 4;
// 15 cells of lane and 16 of guns make a strip of 31. A rank of nine units thus takes 31 * 4 = 124
// cells, nearly 14 for each unit.
constexpr int laneCells = driversAbreast * driverCells, stripCells = laneCells + gunsAbreast * gunCells;
constexpr int cellsBetweenArmies = 16;  // About as far as a tank sees and fires.

// Gives the side of the square in whole strips. 500 units need 8,250 cells, a square of about 91,
// which rounds to 3 strips or 93 cells. A tiny army would round to 0 and still gets one.
int stripsFor(int army) {
    constexpr double cellsAUnit = 16.5;  // With its share of the ponds and trees.
    return std::max(static_cast<int>(std::lround(std::sqrt(army * cellsAUnit) / stripCells)), 1);
}

MatchConfig matchOf(const Scene& battle, const hpi::Vfs& data) {
    MatchConfig config;
    config.dataSet = &data;
    config.mapName = marchMap;
    config.trueLineOfSight = true;
    config.startMetal = config.startEnergy = 100'000;
    config.seed = 1;
    if (battle.rirozo) config.pathfinding = PathfindingMode::Rirozo;
    for (int seat = 0; seat < seats; ++seat) config.slots.push_back({.active = true, .team = seat % 2});
    // The cap includes the leader, which is why deploy places one unit fewer.
    config.unitCap = battle.units / seats;
    return config;
}

// Puts the armies on the field, and keeps those who drive supplied with orders.
class Armies {
  public:
    // The three types must be in the registry, as the results of find are dereferenced at once.
    // The homes are read here and not kept.
    Armies(World& at, const TypeRegistry& types, const std::vector<MapPoint>& homes, int each)
        : world(at),
          tank(*types.find("tartnk")),
          gun(*types.find("tarart")),
          engineer(*types.find("tareng")) {
        for (std::size_t seat = 0; seat < seats; ++seat)
            deploy(static_cast<int>(seat), homes[seat], homes[(seat + seats / 2) % seats], each);
    }

    // Whoever has nothing to do is sent down his lane, to the middle of the army opposite.
    std::vector<net::Command> nextCommands() const {
        std::vector<net::Command> commands;
        // Units are looked up by id each tick, because the dead stay in the list and are passed
        // over. Commands come out in the order in which the drivers were placed.
        for (const net::Command& command : standingOrders)
            if (const Unit* unit = world.unit(command.unit); unit && unit->alive() && unit->orders.empty())
                commands.push_back(command);
        return commands;
    }

  private:
    // Fills the square from the front rank backwards, strip by strip. A blocked place stays empty
    // and does not reduce `left`, so the ranks go on behind the square until the whole army
    // stands.
    void deploy(int seat, const MapPoint& home, const MapPoint& opposite, int army) {
        const int side = stripsFor(army) * stripCells;
        const int ahead = opposite.second > home.second ? 1 : -1;
        // Homes are in map units, 16 to a cell. The square is centred on the home: with a side of
        // 93 it begins 46 cells to the west, and its front is 46 cells ahead.
        const int west = static_cast<int>(home.first) / 16 - side / 2;
        const int front = static_cast<int>(home.second) / 16 + ahead * side / 2;
        int left = army - 1;  // The leader is there.
        for (int row = front; left > 0; row -= ahead * rankCells)
            for (int lane = west; lane < west + side; lane += stripCells) {
                // Has the x of the lane's middle, 7 cells in, so that the way to the enemy runs
                // straight between the guns.
                const MapPoint goal{static_cast<float>((lane + laneCells / 2) * 16), opposite.second};
                for (int file = 0; file < driversAbreast && left > 0; ++file)
                    left -= addDriver({lane + file * driverCells, row}, seat, goal);
                for (int file = 0; file < gunsAbreast && left > 0; ++file)
                    left -= add(gun, {lane + laneCells + file * gunCells, row}, seat) != 0;
            }
    }

    bool addDriver(Cell first, int seat, const MapPoint& goal) {
        // Every sixth driver placed is an engineer. As a rank has five drivers, engineers fall in
        // a different file from rank to rank. The count runs on from army to army.
        const bool mends = standingOrders.size() % 6 == 5;
        const std::int32_t id = add(mends ? engineer : tank, first, seat);
        if (id == 0) return false;
        // Comes after the check for 0, so that each standing order belongs to a unit that exists.
        net::Command& command = standingOrders.emplace_back();
        command.type = mends ? net::Cmd::Patrol : net::Cmd::AttackMove;
        command.player = static_cast<std::uint8_t>(seat);
        command.unit = id;
        std::tie(command.x, command.z) = goal;
        return true;
    }

    // Returns the new unit's id, or 0 where water, a tree or another unit is in the way.
    std::int32_t add(const UnitType& type, Cell first, int seat) {
        // `first` is the corner of a square footprint. The grid is asked about the cell half a
        // footprint further in, while nobodyOn takes the corner itself.
        const std::int32_t size = type.footprintX;
        if (!navFor(world.terrain, &type).fits({first.x + size / 2, first.z + size / 2}, size) ||
            !nobodyOn(world, {first.x, first.z, size, size}))
            return 0;
        // The first five seats form the row with the smaller z and look towards greater z, the
        // others look back. This has to agree with inTwoRows in march_data.cpp.
        const float facingTheEnemy = seat < seats / 2 ? 0.0f : std::numbers::pi_v<float>;
        return units::spawn(world, &type, centreOf(first.x, size).toFloat(),
                            centreOf(first.z, size).toFloat(), facingTheEnemy, seat, true);
    }

    World& world;
    const UnitType &tank, &gun, &engineer;
    // One for each driver placed, filled by the constructor. Guns have none.
    std::vector<net::Command> standingOrders;
};

// A client copies the match for every keyframe of a replay. The first copies pay for fresh memory.
double medianCopy(const World& world) {
    std::array<double, 9> times;
    for (double& milliseconds : times) {
        const std::clock_t begin = std::clock();
        const World copy(world);
        // Read before the copy is destroyed, so freeing it is not counted. The median of nine
        // keeps the slow first copies out.
        milliseconds = static_cast<double>(std::clock() - begin) * 1000 / CLOCKS_PER_SEC;
    }
    std::ranges::sort(times);
    return times[times.size() / 2];
}

}  // namespace

void runBattle(const Scene& battle) {
    const int army = battle.units / seats;
    // The distance between opposite homes is one army's depth plus the gap: 93 + 16 = 109 cells
    // for armies of 500.
    const hpi::Vfs data = battleData(stripsFor(army) * stripCells + cellsBetweenArmies);
    sides::load(data);
    TypeRegistry types;
    setupRegistry(types, data);

    World world;
    world.runtime.wantedWorkers = battle.workers;
    const Armies armies(world, types, setupMatch(world, types, matchOf(battle, data)), army);

    TickClock clock;
    // 300 ticks are the ten seconds of the printed line, and 2 its cells.
    Movers movers(300, 2);
    std::size_t inTheAir = 0;
    std::uint32_t firedBefore = 0;
    const int warmUp = battle.ticks / 3;
    for (int tick = 0; tick < battle.ticks; ++tick) {
        // Starts anew before this tick is played, so the tick is the first to count. Of 180 ticks,
        // 60 warm up and 120 are measured.
        if (tick == warmUp) {
            clock.beginAnew();
            movers.beginAnew();
            inTheAir = 0;
            // The serial number keeps growing, so the shots of the measured ticks are the
            // difference from this value.
            firedBefore = world.combat.shotSerial;
        }
        clock.play(world, types, bundleOf(world, armies.nextCommands()));
        movers.watch(world);
        // A sum over the ticks, divided by their number when printed, which gives the mean number
        // in flight.
        inTheAir += world.combat.projectiles.size();
    }
    const auto alive = std::ranges::count_if(world.roster.units, &Unit::alive);
    std::printf("mean %.2f ms, worst %.2f ms (processor time %.2f and %.2f ms)\n",
                clock.wall.sum / clock.ticks, clock.wall.worst, clock.processor.sum / clock.ticks,
                clock.processor.worst);
    std::printf(
        "%d of %d units alive, %d get further than two cells in ten seconds, %u shots fired, %d in the air\n",
        static_cast<int>(alive), battle.units, movers.average(), world.combat.shotSerial - firedBefore,
        static_cast<int>(inTheAir) / clock.ticks);
    std::printf("a copy takes %.1f ms\n", medianCopy(world));
    std::printf("digest %016" PRIx64 "\n", world.stateHash());
}

}  // namespace vh::bench
