/*
 * Plays a march of ten armies and reports what its ticks cost. measure plays one whole match in a
 * World of its own, giving each idle unit its next goal before every tick. runMarch calls it
 * twice, either with two amounts of work for the path searches or, through compare, with the
 * navigator and then without. The data set and the types are shared by both runs and only read.
 * The closing digest depends on the states in which the matches end, not on the times.
 */
#include "bench/vhbench/march.h"

#include "base/digest.h"
#include "bench/vhbench/live_memory.h"
#include "bench/vhbench/march_data.h"
#include "bench/vhbench/movers.h"
#include "data/archives/sides.h"
#include "sim/core/trig.h"
#include "sim/navigator/steering/step.h"
#include "sim/planes/nav_classes.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/registry_setup.h"
#include "sim/types/type_registry.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <algorithm>
#include <array>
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

MatchConfig matchOf(const Scene& march, const hpi::Vfs& data) {
    MatchConfig config;
    config.dataSet = &data;
    config.mapName = marchMap;
    config.trueLineOfSight = true;
    config.startingArmy = config.startingArmyAtOnce = true;
    config.seed = 1;
    if (march.rirozo) config.pathfinding = PathfindingMode::Rirozo;
    // Seats 0 to 4 are one team and 5 to 9 the other, so each team holds one half of the circle of
    // homes.
    for (int seat = 0; seat < seats; ++seat) config.slots.push_back({.active = true, .team = seat / 5});
    // An army takes 95 of 100 places, and the leader is a tank as well.
    const int army = march.units / seats - 1;
    // Adding 94 rounds up. For 5,000 units an army is 499 and the cap 526, of which 95 in 100 are
    // 499.7; a cap of 525 would give 498.75, one tank short.
    config.unitCap = (army * 100 + 94) / 95;
    return config;
}

// Both the distance that isOpen looks ahead and the distance that sendOn sends a tank, so that no
// goal lies beyond what was looked at.
constexpr std::int32_t wayCells = 18;

// Whether a tank gets there without a bend.
bool isOpen(const World& world, const Unit& unit, Bam direction) {
    const NavGrid& grid = navFor(world.terrain, unit.type);
    // Steps along the direction one cell at a time. The tables reach 8192 for a full sine, so
    // times `away` and shifted by 9 gives 16 map units a step, and the shift by 4 turns units into
    // cells.
    for (std::int32_t away = 1; away <= wayCells; ++away) {
        const Cell cell{(unit.x.floorInt() + (sinTable(direction) * away >> 9)) >> 4,
                        (unit.z.floorInt() + (cosTable(direction) * away >> 9)) >> 4};
        // Asks for one cell more than the tank is wide, so that a gap it would only just fit
        // through does not count as open.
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
    // On the first tick a unit moves to 2.5 times its distance from home: one that stands 40 units
    // away goes to 100. Every unit scales alike, so the army keeps its shape while the gaps grow.
    if (world.clock.tick == 0) {
        command.x = home.first + awayX * spread;
        command.z = home.second + awayZ * spread;
        return command;
    }
    const Bam ahead = retailDirection(static_cast<std::int64_t>(awayX), static_cast<std::int64_t>(awayZ));
    Bam direction = ahead;
    // Tries headings to both sides in turn, ever further from straight ahead: +0x400, -0x800,
    // +0xC00 and so on. A full circle is 0x10000, so a step is 5.6 degrees, and turn 32 is
    // straight back. That last heading is taken without a look, so a unit gets a goal in any case.
    for (int turn = 1; turn <= 32 && !isOpen(world, unit, direction); ++turn)
        direction = static_cast<Bam>(ahead + (turn % 2 != 0 ? turn : -turn) * 0x400);
    // Uses the same scale as isOpen: 18 cells are 288 map units.
    command.x = x + static_cast<float>(sinTable(direction) * wayCells >> 9);
    command.z = z + static_cast<float>(cosTable(direction) * wayCells >> 9);
    return command;
}

// The two teams meet on their way, and a fight would end the march.
net::Command holdFire(const Unit& unit) {
    constexpr std::int32_t holds = 2;
    net::Command command;
    command.type = net::Cmd::Stance;
    command.player = static_cast<std::uint8_t>(unit.owner);
    command.unit = unit.id;
    command.param = holds;
    return command;
}

std::vector<net::Command> nextCommands(const World& world, const std::vector<MapPoint>& homes) {
    std::vector<net::Command> commands;
    // The stances go ahead of the first moves in the same bundle, so nobody is on the way without
    // one.
    if (world.clock.tick == 0)
        for (const Unit& unit : world.roster.units) commands.push_back(holdFire(unit));
    // Reads nothing but the World and the homes, so equal states lead to equal commands.
    for (const Unit& unit : world.roster.units)
        if (unit.orders.empty())
            commands.push_back(sendOn(world, unit, homes[static_cast<std::size_t>(unit.owner)]));
    return commands;
}

// Says what the members are doing, so that a march that is quick because it stands cannot pass for a good
// one.
void printMembers(const nav::Navigator& navigator) {
    // One counter for each reason, with the enum's value as its index. Reasons that no member has
    // are left out of the line.
    std::array<int, nav::whyCount> counts{};
    for (const nav::Member& member : navigator.core.members) ++counts[static_cast<std::size_t>(member.why)];
    std::printf("at the end %zu of %zu groups have no field, and the members do this:",
                navigator.routes.fieldless.size(), navigator.core.groups.size());
    for (std::size_t why = 0; why < counts.size(); ++why)
        if (counts[why] > 0) std::printf(" %s %d", nav::whyName(static_cast<nav::Why>(why)), counts[why]);
    std::printf("\n");
}

struct Result {
    std::uint64_t digest = 0;
    double mean = 0, worst = 0, worstAtStart = 0;  // Processor time in milliseconds.
    double copy = 0, hashing = 0;
};

// Returns the median processor time of five runs, in milliseconds.
template <class Work>
double timeOf(Work&& work) {
    // Sorted as raw clock values and converted at the end; the middle one of five is not moved by
    // a single slow run.
    std::array<std::clock_t, 5> times{};
    for (std::clock_t& time : times) {
        const std::clock_t before = std::clock();
        work();
        time = std::clock() - before;
    }
    std::ranges::sort(times);
    return static_cast<double>(times[times.size() / 2]) * 1000 / CLOCKS_PER_SEC;
}

Result measure(const Scene& march, const hpi::Vfs& data, const TypeRegistry& types,
               std::int32_t workPerTick) {
    World world;
    world.runtime.wantedWorkers = march.workers;
    const std::vector<MapPoint> homes = setupMatch(world, types, matchOf(march, data));
    // With fewer units than asked for, the ticks would look cheaper than they are, so the run
    // stops here.
    if (world.roster.units.size() != static_cast<std::size_t>(march.units))
        throw std::runtime_error("the map has room for " + std::to_string(world.roster.units.size()) +
                                 " units only");
    // Set after the match set-up and before the first tick, so that it holds for the whole match.
    world.movement.pathService.workPerTick = workPerTick;

    TickClock clock;
    Movers movers(60, 0);
    std::int64_t liveBefore = 0;
    double worstAtStart = 0;
    const int warmUp = march.ticks / 3;
    for (int tick = 0; tick < march.ticks; ++tick) {
        if (tick == warmUp) {
            // Has to be read before beginAnew, which starts the clock's figures over. This is the
            // worst tick of the first third, when all the first orders arrive.
            worstAtStart = clock.processor.worst;
            clock.beginAnew();
            movers.beginAnew();
            // The printed growth of memory thus covers the measured ticks and leaves out what
            // set-up and warm-up took.
            liveBefore = liveBytes();
        }
        // The commands are worked out from the state before the tick, then encoded and played.
        clock.play(world, types, bundleOf(world, nextCommands(world, homes)));
        movers.watch(world);
    }
    const std::string title = march.rirozo ? "group navigator" : "search work " + std::to_string(workPerTick);
    std::printf(
        "%s: mean %.2f ms, worst %.2f ms, %d of %d units in motion (processor time %.2f and "
        "%.2f ms, live memory %+d KiB)\n",
        title.c_str(), clock.wall.sum / clock.ticks, clock.wall.worst, movers.average(), march.units,
        clock.processor.sum / clock.ticks, clock.processor.worst,
        static_cast<int>((liveBytes() - liveBefore) / 1024));
    if (world.navigator) printMembers(*world.navigator);
    // Shows the result of the first run while the second is still going, also when the output goes
    // to a file.
    std::fflush(stdout);
    // The digest stays 0 here until the timed hashing below fills it in.
    Result result{0, clock.processor.sum / clock.ticks, clock.processor.worst, worstAtStart};
    // The copy dies inside the timed call, so freeing it counts here, unlike in medianCopy of
    // battle.cpp.
    result.copy = timeOf([&] { const World copy = world; });
    result.hashing = timeOf([&] { result.digest = world.stateHash(); });
    return result;
}

constexpr std::int32_t ampleWork = 6000, usualWork = 1333;  // For the path searches of one tick.

// The navigator is measured against the path service with so much work that it keeps as many on the move.
std::uint64_t compare(Scene march, const hpi::Vfs& data, const TypeRegistry& types) {
    const Result navigated = measure(march, data, types, usualWork);
    march.rirozo = false;
    const Result plain = measure(march, data, types, ampleWork);
    std::printf(
        "the navigator takes %.2f times the mean and %.2f times the worst tick; in the first third, with the "
        "first orders, the worst ticks take %.2f and %.2f ms\n",
        navigated.mean / plain.mean, navigated.worst / plain.worst, navigated.worstAtStart,
        plain.worstAtStart);
    std::printf("a copy of the World takes %.2f and %.2f ms, its digest %.2f and %.2f ms\n", navigated.copy,
                plain.copy, navigated.hashing, plain.hashing);
    // Only the navigator's end state goes into the final digest; the plain run serves for
    // comparison.
    return navigated.digest;
}

}  // namespace

void runMarch(const Scene& march) {
    const hpi::Vfs data = marchData();
    sides::load(data);
    TypeRegistry types;
    setupRegistry(types, data);

    Digest digest;
    if (march.rirozo) {
        digest.absorb(compare(march, data, types));
    } else {
        // Two matches from the same start, of which the printed digest covers both end states.
        for (const std::int32_t workPerTick : {ampleWork, usualWork})
            digest.absorb(measure(march, data, types, workPerTick).digest);
    }
    std::printf("digest %016" PRIx64 "\n", digest.value());
}

}  // namespace vh::bench
