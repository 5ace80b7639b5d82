// One seed of each line-up; bench_ai_matches plays ten.

#include "net/wire/bundle.h"
#include "server/ai/brain.h"
#include "server/ai/profile_script.h"
#include "sim/commands/commands.h"
#include "sim/units/units.h"
#include "tests/support/ai/person.h"
#include "tests/support/data_set.h"
#include "tests/support/expected_digests.h"
#include "tests/support/foreign_installation.h"
#include "tests/support/new_state.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace vh::ai {
namespace {

using enum net::AiLevel;
using test::AiMatch;
using test::idle;
using test::minutes;

// The test framework makes a new fixture for every test, so each begins with its own files object.
class AiMatches : public testing::Test {
  protected:
    test::GameFiles files{test::demoInstallation()};
};

// At tick 6003 a squad of two decides which of them has strayed, and only a rounding tells them apart.
TEST_F(AiMatches, AreTheSameInEveryBuild) {
    test::Lineup lineup{"sevenweirs", {RetailHard, AbsurdlyDefensive, Passive, Normal}, 6};
    lineup.options.pathfindingMode = static_cast<std::uint8_t>(sim::PathfindingMode::Rirozo);
    AiMatch match(files, lineup);
    // Runs a little past tick 6003, so that a different choice there has time to show in the
    // state.
    for (int tick = 0; tick <= 6030; ++tick) match.step();
    EXPECT_EQ(match.world.stateHash(), test::expected::computerPlayers) << test::afterNewDataOrRule();
}

// On this map the commanders see each other as soon as one has taken a few steps.
TEST_F(AiMatches, BeginWithABuildingAlsoUnderTheEyesOfAnEnemy) {
    AiMatch match(files, {"plainfield", {idle, idle, idle, Normal}});
    const auto startOf = [&](int seat) {
        return *std::ranges::find(match.world.roster.units, seat, &sim::Unit::owner);
    };
    // A copy, which keeps the starting place whatever happens to the roster later.
    const sim::Unit own = startOf(3);
    // Sends the three idle commanders to a point 150 units from the computer's own, before the
    // first step is played.
    for (int seat = 0; seat < 3; ++seat) {
        net::Command move;
        move.player = static_cast<std::uint8_t>(seat);
        move.unit = startOf(seat).id;
        move.x = own.x.toFloat();
        move.z = own.z.toFloat() + 150;
        sim::applyCommand(match.world, files.types, move);
    }
    bool builds = false;
    // The commands are looked at as the match goes on, since one Build at any moment is enough.
    match.playUntil(
        600, [&] { builds |= std::ranges::count(match.commands, net::Cmd::Build, &net::Command::type) > 0; });
    EXPECT_TRUE(builds);
}

TEST_F(AiMatches, AreWonByTheStrongerSeat) {
    const std::pair<test::Lineup, std::uint32_t> cases[] = {
        {{"alderbrook", {Normal, idle}}, 20},
        {{"sevenweirs", {Normal, idle}}, 20},
        {{"kilnfloor", {Normal, idle}}, 20},
        {{"broadlevels", {Normal, idle}}, 20},
        {{"alderbrook", {RetailMedium, idle}}, 30},
        {{"alderbrook", {Hard, Easy}}, 60},
        {{test::randomMap(mapgen::worlds::archipelago, 3), {Normal, idle}}, 25},
        {{test::randomMap(mapgen::worlds::water, 1), {Normal, idle}}, 25}};
    // The length is a limit in minutes. A match still undecided by then has -1 as its winner and
    // fails as well.
    for (const auto& [lineup, length] : cases) {
        AiMatch match(files, lineup);
        match.playUntil(minutes(length));
        EXPECT_EQ(match.world.roster.winningTeam, 0)
            << lineup.map << ", level " << static_cast<int>(*lineup.seats[0]);
    }
}

TEST(AiMatch, NeedsNoNameOfTheDemo) {
    const test::TempFolder folder;
    test::writeForeignInstallation(folder);
    const test::GameFiles files(folder.path);
    // If this name were found, the matches below would prove nothing.
    ASSERT_FALSE(files.types.find("tartnk"));
    for (const net::AiLevel level : {Normal, RetailMedium}) {
        AiMatch match(files, {"ottermoors", {level, idle}});
        match.playUntil(minutes(30));
        EXPECT_EQ(match.world.roster.winningTeam, 0);
    }
}

TEST_F(AiMatches, GoOnWhenTheSecondDepositIsTooFarForTheCommander) {
    AiMatch match(files, {"plainfield", {Normal, idle}});
    match.playUntil(minutes(15));
    // Either side may win. What counts is that the match comes to a decision and does not stall.
    EXPECT_GE(match.world.roster.winningTeam, 0);
}

TEST_F(AiMatches, OfDefendersBringShipyardsAndNoStrike) {
    AiMatch match(files, {"sevenweirs", {Defensive, Defensive}});
    match.playUntil(minutes(15), [&] {
        // Checked while the match runs, because a strike may be over by its end. A failed ASSERT
        // leaves only this lambda: the failure is recorded, but the match plays on.
        ASSERT_FALSE(match.isStriking(match.controllers[0]) || match.isStriking(match.controllers[1]));
    });
    EXPECT_GT(match.countOf(0, "yrd"), 0);
    EXPECT_GT(match.countOf(1, "yrd"), 0);
}

// Whoever chooses such an opponent wants to build in peace.
TEST_F(AiMatches, OfDefendersLeaveAPlayerAloneWhoDoesNothing) {
    for (const test::Lineup& lineup :
         {test::Lineup{"alderbrook", {Passive, idle}}, test::Lineup{"plainfield", {Defensive, idle}, 2}}) {
        AiMatch match(files, lineup);
        match.playUntil(minutes(20));
        // Nobody has won after twenty minutes. The count below shows that the computer was not
        // merely idle.
        EXPECT_EQ(match.world.roster.winningTeam, -1) << lineup.map;
        EXPECT_GT(match.countOf(0, "fac"), 0) << lineup.map;
    }
}

TEST_F(AiMatches, AreFairToPeopleWhoKeepToOnePlan) {
    // The person has seat 1 and so wins with 1, the computer with 0. A winner of -1 means that
    // both are still in the match after twenty minutes.
    const struct {
        const char *person, *map;
        net::AiLevel level;
        void (test::Person::*plan)();
        int winner;
    } cases[] = {
        {"a beginner who builds on his own half", "alderbrook", Passive, &test::Person::settle, -1},
        {"a beginner who sets out with eight soldiers", "alderbrook", Easy, &test::Person::gather, 1},
        {"a commander who walks over and fires the D-gun", "sevenweirs", Normal, &test::Person::duel, 0},
        {"the same, who is there after eighteen seconds", "plainfield", Normal, &test::Person::duel, 0}};
    for (const auto& c : cases) {
        AiMatch match(files, {c.map, {c.level, idle}});
        test::Person person(match, 1);
        // The plan is a pointer to a member function and is called again throughout the match,
        // giving the orders that the idle seat would otherwise lack.
        match.playUntil(minutes(20), [&] { (person.*c.plan)(); });
        EXPECT_EQ(match.world.roster.winningTeam, c.winner) << c.person;
    }
}

// Plays one match with its brains and feeds a second World nothing but the commands of the first.
// These go through the wire format on the way, so a value that it does not carry exactly would
// show as well. The second match never calls step(), which leaves its own brains out of it.
void expectSameFromCommands(const test::GameFiles& files, const test::Lineup& lineup, std::uint32_t length) {
    AiMatch played(files, lineup), replayed(files, lineup);
    while (played.world.clock.tick < length) {
        played.step();
        net::Writer writer;
        putBundle(writer, played.world.clock.tick, played.commands, {});
        net::Reader reader(writer.payload);
        net::Bundle bundle;
        std::uint32_t tick = 0;
        constexpr bool strict = true;
        ASSERT_TRUE(getBundle(reader, tick, bundle, strict));
        // The commands have to be in before the tick, or the second World would run behind the
        // first.
        for (const net::Command& command : bundle.commands)
            applyCommand(replayed.world, files.types, command);
        replayed.world.tick();
        // Hashes are compared at every thirtieth tick only, so a reported tick may lie up to 29
        // after the first difference.
        if (tick % 30 != 0) continue;
        ASSERT_EQ(played.world.stateHash(), replayed.world.stateHash()) << tick;
    }
}

// Brains make the referee's World build grids and labels that a client's World builds later, or never.
TEST_F(AiMatches, ComeOutTheSameFromTheCommandsAlone) {
    test::Lineup lineup{"sevenweirs", {Absurd, Defensive, RetailHard, Hard}};
    // Each way of finding paths is compared on its own; the trace tells which one failed.
    for (const auto mode : {sim::PathfindingMode::Retail, sim::PathfindingMode::Rirozo}) {
        lineup.options.pathfindingMode = static_cast<std::uint8_t>(mode);
        SCOPED_TRACE(static_cast<int>(mode));
        expectSameFromCommands(files, lineup, minutes(mode == sim::PathfindingMode::Retail ? 9 : 6));
    }
}

TEST_F(AiMatches, SendAStrikeOutWithOneOrder) {
    AiMatch match(files, {"alderbrook", {Normal, idle}});
    // A copy, since the spawning below adds units to the same roster.
    const sim::Unit commander = match.world.roster.units.front();
    // Eight tanks in two rows of four near the commander, remembered in the order in which they
    // were made.
    std::vector<std::int32_t> tanks;
    for (const float z : {96, 136})
        for (const float x : {-60, -20, 20, 60})
            tanks.push_back(sim::units::spawn(match.world, files.types.find("tartnk"),
                                              commander.x.toFloat() + x, commander.z.toFloat() + z, 0.0f, 0,
                                              true));
    std::vector<net::Command> attacks;
    match.playUntil(360, [&] {
        // Orders to single units are collected too. A strike sent out tank by tank would give
        // eight entries, not one.
        std::ranges::copy_if(match.commands, std::back_inserter(attacks), [](const net::Command& command) {
            return command.type == net::Cmd::Attack || command.type == net::Cmd::Selection;
        });
    });
    ASSERT_EQ(attacks.size(), 1U);
    // The order names every tank, and in the order of their making, as the vectors are compared
    // element by element.
    EXPECT_EQ(attacks[0].order->members, tanks);
    // Each tank must have taken up the shared order: the last in its own queue has the same
    // target.
    for (const std::int32_t tank : tanks)
        EXPECT_EQ(match.world.unit(tank)->orders.back().targetId, attacks[0].order->templateCommand.param);
}

TEST_F(AiMatches, CanBeTakenOverWithoutACommander) {
    test::Lineup lineup{"alderbrook", {Defensive, idle}};
    // Without this option the loss of the commander would decide the match before anyone could
    // take over.
    lineup.options.commanderContinues = 1;
    AiMatch match(files, lineup);
    match.playUntil(8900);
    // From here on nobody gives orders for the seat. The loop below also stops what the old brain
    // had begun, so that nothing later can be its work.
    match.controllers.clear();
    for (sim::Unit& unit : match.world.roster.units) {
        applyCommand(match.world, files.types, {.type = net::Cmd::Stop, .unit = unit.id, .order = {}});
        if (unit.owner == 0 && unit.type->commander) unit.health = {};
    }
    // A hundred ticks without a brain, in which the commander without health leaves the World.
    match.playUntil(9000);
    // The new brain finds a base it did not build and has 60 ticks to put it to use, both building
    // and training.
    match.controllers.emplace_back(0, files.types, 7, Normal);
    std::map<net::Cmd, int> given;
    match.playUntil(9060, [&] {
        for (const net::Command& command : match.commands) ++given[command.type];
    });
    EXPECT_GT(given[net::Cmd::Build], 0);
    EXPECT_GT(given[net::Cmd::Train], 0);
}

TEST_F(AiMatches, EndOnceAWholeTeamHasNothingLeftToDo) {
    // The first two seats form a team, and each has one unit in place of its commander. A computer
    // left with a radar has nothing to do, so its team loses to team 2. A constructor can still
    // build, and a person is not judged this way, so those two matches go on.
    const struct {
        const char* ally;
        std::optional<net::AiLevel> level;
        const char* unit;
        int winner;
    } cases[] = {{"a computer with a radar", RetailMedium, "tarrad", 2},
                 {"a computer with a constructor", Normal, "tareng", -1},
                 {"a person with a radar", idle, "tarrad", -1}};
    for (const auto& c : cases) {
        test::Lineup lineup{"sevenweirs", {Normal, c.level, idle}};
        lineup.options.commanderContinues = 1;
        AiMatch match(files, lineup);
        // Must happen before the commanders fall, so that the first two seats are judged as one
        // team.
        match.world.roster.players[1].team = 0;
        for (const auto& [player, name] : {std::pair(0, "tarlit"), std::pair(1, c.unit)}) {
            // Searched anew for each player and not used after the spawn, which adds to the same
            // list and may move its units.
            sim::Unit& commander = *std::ranges::find(match.world.roster.units, player, &sim::Unit::owner);
            // Not in the midst of his explosion.
            const auto inland = [](sim::Fixed at) { return 0.8f * at.toFloat() + 0.2f * 2048; };
            // The replacement stands a fifth of the way towards 2048 on both axes: 500 becomes 400
            // + 409.6 = 809.6.
            const float x = inland(commander.x), z = inland(commander.z);
            commander.health = {};
            sim::units::spawn(match.world, files.types.find(name), x, z, 0.0f, player, true);
        }
        match.playUntil(minutes(3));
        EXPECT_EQ(match.world.roster.winningTeam, c.winner) << c.ally;
    }
}

// The other player has one building left. No patrol passes it, and the tank stands on another island.
TEST_F(AiMatches, EndWhenTheLastUnitFightsOrCannot) {
    // The unit belongs to player 0 and stands at x and z; the building belongs to player 1 and
    // stands at the same value on both axes. Where the unit can reach it, player 0 wins. The tank
    // on pearlbanks cannot, and loses. The last case stays open.
    const struct {
        const char* map;
        net::AiLevel level;
        const char* unit;
        float x, z, building;
        int winner;
    } cases[] = {{"sevenweirs", Normal, "tarbmr", 819, 819, 3277, 0},
                 {"sevenweirs", RetailMedium, "tartnk", 819, 819, 3277, 0},
                 {"pearlbanks", RetailMedium, "tartnk", 1510, 1414, 4506, 1},
                 {"pearlbanks", RetailMedium, "tarart", 1510, 1414, 4506, -1}};
    for (const auto& c : cases) {
        test::Lineup lineup{c.map, {c.level, idle}};
        lineup.options.commanderContinues = 1;
        AiMatch match(files, lineup);
        // With the commanders gone, each side has only the one unit that is spawned for it below.
        for (sim::Unit& commander : match.world.roster.units) commander.health = {};
        sim::units::spawn(match.world, files.types.find(c.unit), c.x, c.z, 0.0f, 0, true);
        sim::units::spawn(match.world, files.types.find("tarsto"), c.building, c.building, 0.0f, 1, true);
        // Three minutes have to be enough both to find the building and to see that there is no
        // way to it.
        match.playUntil(minutes(3));
        EXPECT_EQ(match.world.roster.winningTeam, c.winner) << c.unit << " on " << c.map;
    }
}

TEST_F(AiMatches, SurviveHostileNumbers) {
    for (const char* name : {"tartnk", "scrtnk", "tarrad", "scrrad"}) {
        // The types are handed out as const. They are changed before the match is made, so it
        // never sees the old numbers.
        auto& type = const_cast<sim::UnitType&>(*files.types.find(name));
        // Four such prices already add up to more than a float can hold, about 3.4e38, so sums
        // over several units become infinite.
        type.buildCostMetal = type.buildCostEnergy = 1e38f;
        type.energyUse = -1e38f;
    }
    AiMatch match(files, {"alderbrook", {Hard, RetailHard}});
    // The profile goes on in the same way: a weight too large for a double, one that is no number,
    // and limits beyond 32 bits in both directions.
    for (Controller& controller : match.controllers)
        controller.setClassicProfile(
            {"", "weight all 1e999\nlimit all 99999999999\nweight mobile nan\nlimit wood -99999999999"});
    match.playUntil(minutes(4));
    // Surviving means more than not crashing: the computer must still have built something useful.
    EXPECT_GT(match.countOf(0, "fac"), 0);
    EXPECT_EQ(match.countOf(0, "wnd"), 0);
}

}  // namespace
}  // namespace vh::ai
