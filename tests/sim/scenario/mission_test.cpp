/*
 * Writes mission files as text, sets a world up from them and checks what becomes of it. The
 * fixture puts a header and a list of units into one map description and runs the setup in its
 * constructor, so the units exist as soon as a test holds it and can be altered before the first
 * tick. One group of tests kills or captures units and reads the outcome, another follows the
 * orders given in the file, and the last tries how a name picks the schema.
 */
#include "sim/build/ownership.h"
#include "sim/setup/mission_setup.h"
#include "tests/sim/scenario/staged_map.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

// The text in more is pasted in unchanged, so each of its entries has to bring its own semicolon.
std::string placed(const std::string& type, int player, int x, int z, const std::string& more = "") {
    return "[unit]{unitname=" + type + ";player=" + std::to_string(player) + ";xpos=" + std::to_string(x) +
           ";zpos=" + std::to_string(z) + ";" + more + "}";
}

struct Mission : test::StagedMap {
    Mission(const std::string& header, const std::string& units) {
        put("maps/stage.ota", "[GlobalHeader]{" + header + "[Schema 0]{type=Easy;[units]{" + units + "}}}");
        // value() throws when the setup yields nothing, which ends the test here. The name asks
        // for number 2 although the file holds a single schema, of type Easy.
        setup = setupMission(world, demo().types, data, "stage.ota:2").value();
    }
    MissionSetup setup;
};

// They stand too far apart to fight. Their ids count from 1.
const std::string bothSides = placed("tarcmd", 1, 80, 80) + placed("tareng", 1, 160, 80) +
                              placed("scrcmd", 2, 900, 900) + placed("screng", 2, 800, 900) +
                              placed("scrsol", 3, 900, 780);

TEST(MissionConditions, EachDecidesAtTheNextSecondAndTakesEffectFiveLater) {
    // Several rows sit on either side of a border. 0xA0 and 0144 are hexadecimal and octal for 160
    // and 100, a point exactly 20 from the engineer at (160, 80), so radius 20 holds and 19 does
    // not. The same engineer counts for the line x = 191 but not for 192, which is 32 away. With
    // maxunits=2 the human's two units fill the limit already, and the capture wins nothing.
    const struct {
        std::string header;
        // Ids follow the order in bothSides: 1 tarcmd, 2 tareng, 3 scrcmd, 4 screng, 5 scrsol.
        std::vector<std::int32_t> killed, captured;
        // 1 is a victory for the human, -1 a defeat and 0 undecided. When everybody dies at once,
        // victory goes first.
        int outcome;
    } cases[] = {
        {"", {3, 4}, {}, 0},
        {"", {3, 4, 5}, {}, 1},
        {"", {1, 2}, {}, -1},
        {"", {1, 2, 3, 4, 5}, {}, 1},
        {"KillEnemyCommander=1;", {3}, {}, 1},
        {"KillEnemyCommander=1;", {}, {3}, 1},
        {"KillEnemyCommander=yes;", {3}, {}, 0},
        {"KillEnemyCommander=1;BuildUnitType=tarsol;", {3}, {}, 0},
        {"KillAllMobileUnits=1;", {3}, {}, 0},
        {"KillAllMobileUnits=1;", {3, 4}, {}, 1},
        {"KillAllOfType=SCRSOL;", {5}, {}, 1},
        {"KillAllOfType=ANYTYPE;", {3, 4, 5}, {}, 0},
        {"KillUnitType=screng, 1;", {4}, {}, 1},
        {"KillUnitType=screng, 2;", {4}, {}, 0},
        {"KillUnitType=screng, 0;", {4}, {}, 0},
        {"CaptureUnitType=scrsol;", {5}, {}, 0},
        {"CaptureUnitType=scrsol;", {}, {5}, 1},
        {"CaptureUnitType=scrsol;maxunits=2;", {}, {5}, 0},
        {"BuildUnitType=tareng;", {}, {}, 1},
        {"MoveUnitToRadius=AnyType, 0xA0, 0144, 20;", {}, {}, 1},
        {"MoveUnitToRadius=anytype, 160, 100, 19;", {}, {}, 0},
        {"UnitTypePassesX=tareng, 191;", {}, {}, 1},
        {"UnitTypePassesX=tareng, 192;", {}, {}, 0},
        {"UnitTypePassesZ=tareng, 80;", {}, {}, 1},
        {"VictoryTimerRunsOut=1;", {}, {}, 1},
        {"VictoryTimerRunsOut=0;", {}, {}, 0},
        {"CommanderKilled=1;", {1}, {}, -1},
        {"AllUnitsKilledOfType=screng;", {4}, {}, -1},
        {"AllUnitsKilledOfType=screng;", {}, {4}, 0},
        {"UnitTypeKilled=screng, 0;", {4}, {}, -1},
        {"DeathTimerRunsOut=1;VictoryTimerRunsOut=2;", {}, {}, -1},
        {"AnyUnitPassesX=800;", {}, {}, -1},
        {"AnyUnitPassesZ=80;", {}, {}, 0},
    };
    for (const auto& [header, killed, captured, outcome] : cases) {
        Mission game(header, bothSides);
        for (const std::int32_t id : killed) game.unit(id).health = Fixed();
        for (const std::int32_t id : captured) build::changeOwner(game.world, game.unit(id), missionHuman);
        // It would shoot its neighbours.
        game.unit(3).standing.fireOrder = fire_order::holds;
        // A condition met at tick 30 counts 150 ticks later, at 180, so after 179 the match must
        // still be open.
        game.run(179);
        EXPECT_EQ(missionOutcome(game.world), verdict::open) << header;
        game.run(1);
        EXPECT_EQ(missionOutcome(game.world), outcome) << header << " " << killed.size();
    }
}

TEST(MissionConditions, AreAnnouncedOnceAndNeverInAMissionWithoutUnits) {
    Mission game("BuildUnitType=tareng;KillEnemyCommander=1;VictoryTimerRunsOut=1;", bothSides),
        empty("", "");
    game.run(300);
    empty.run(300);
    // Two of the three conditions come true while the enemy commander lives, yet ten seconds leave
    // just one sound.
    EXPECT_EQ(game.world.output.sounds.size(), 1U);
    EXPECT_EQ(missionOutcome(empty.world), verdict::open);
}

TEST(MissionOrders, AUnitObeysAgainWhenItHasCarriedThemOut) {
    // The tank starts at x = 304, so a row that expects 304 says that it never set off. With a
    // [map data] section the numbers are cells: 30 * 16 = 480. Rows that are selectable at first
    // hold no order that could be used, and the one padded with 250 blanks belongs to them.
    const struct {
        std::string header, orders;
        int x;  // Where it is after 20 seconds; 0 for anywhere.
        bool obeysAtFirst, obeysAtLast;
    } cases[] = {
        {"", "m 500 300", 500, false, true},
        {"", ",, M500.0 300 ,ma 400 300", 400, false, true},
        {"[map data]{}", "m 30 20", 480, false, true},
        {"", "move 500 300, m 500, x, a nobody, g tartnk, wa nobody", 304, true, true},
        {"", "m 500 300" + std::string(250, ' ') + ", o 1", 304, true, true},
        {"", "m 400 300, p 600 300", 0, false, false},
        {"", "s, m 500 300", 500, false, true},
        {"", "w 30, m 500 300", 304, false, false},
        {"", "wa, m 500 300", 304, false, false},
        {"", "m nan 1e99, m -1e9 inf", 0, false, false},
    };
    for (const auto& [header, orders, x, obeysAtFirst, obeysAtLast] : cases) {
        Mission game(header, placed("tartnk", 1, 304, 304, "initialmission=" + orders + ";"));
        EXPECT_EQ(game.unit(1).selectable, obeysAtFirst) << orders;
        game.run(600);
        // Such a row checks only the start; its obeysAtLast is not looked at.
        if (x == 0) continue;
        EXPECT_NEAR(game.unit(1).x.toDouble(), x, 24) << orders;
        EXPECT_EQ(game.unit(1).selectable, obeysAtLast) << orders;
    }
}

TEST(MissionOrders, NameOtherUnitsAndSetWhatNoOrderCan) {
    // The tank's first order names a unit that is listed after it, and in other letter case, so
    // names must be found among all the units placed.
    Mission game(
        "",
        placed("tartnk", 1, 100, 100, "initialmission=i Hoist, v 1.5, o 7 5;healthpercentage=50;angle=90;") +
            placed("tartrn", 1, 200, 100, "ident=HOIST;initialmission=w 5, u 600 200;") +
            placed("tarfac", 1, 208, 608, "initialmission=b tarsct 2;") +
            placed("tareng", 1, 500, 600, "initialmission=b tartnk 1 500 700, b tarrad 1 500 700;") +
            placed("tarsct", 1, 800, 800, "initialmission=d;") + placed("tarsct", 1, -5, 9999));
    const Unit& tank = game.unit(1);
    EXPECT_EQ(tank.carrierId, 2);
    // The orders 7 and 5 are expected as 3 and 1, the low two bits of each.
    EXPECT_EQ(std::tuple(tank.hits.kills, tank.standing.fireOrder, tank.standing.moveOrder),
              std::tuple(25, 3, 1));
    EXPECT_EQ(tank.health.floorInt(), tank.type->maxDamage / 2);
    // The factory's middle is in cell (13, 38), so this cell, three up and three left, is closed
    // before the first tick.
    EXPECT_NE(game.world.terrain.blockOverlay[game.world.terrain.landNav.indexOf({10, 35})], 0);
    game.run(900);
    EXPECT_EQ(game.unit(1).carrierId, 0);
    EXPECT_NEAR(game.unit(1).x.toDouble(), 600, 40);
    // Six are listed, but one scout lies off the map and another is ordered away with d, which
    // leaves four. The tartnk the engineer is told to build adds nothing.
    EXPECT_EQ(game.living(0), 4 + 2 + 1) << "two scouts and a radar more, one scout less";
}

TEST(MissionSetUp, ChoosesSchemaAndSidesAndLeavesTheWorldAloneWithoutThem) {
    test::StagedMap game;
    // Each schema has its own metal, so the amount a player starts with tells which one was
    // chosen.
    game.put("maps/stage.ota",
             "[GlobalHeader]{useonlyunits=few; [Schema 0]{type=Hard;humanmetal=3;}"
             "[Schema 1]{type=EASY;humanmetal=1;[units]{" +
                 placed("scrtnk", 0, 99, 99) +
                 "}}"
                 "[Schema 16]{type=Medium;humanmetal=2;}}");
    game.put("camps/useonly/few.tdf", "[moa]{}");
    const auto start = [&](const std::string& name) {
        // Without the reset the players of the previous start would still be there, and the check
        // for an empty roster below would mean nothing.
        game.world.resetForMatch();
        return setupMission(game.world, game.demo().types, game.data, name);
    };
    for (const auto& [name, metal] :
         {std::pair{"stage:7", 3}, {"stage.ota:x", 1}, {"STAGE.OTA:0", 1}, {"stage", 1}}) {
        ASSERT_TRUE(start(name)) << name;
        EXPECT_EQ(game.world.roster.players[0].economy.metal, metal) << name;
    }
    EXPECT_EQ(start("stage")->sides, (std::array{1, 1}));
    EXPECT_TRUE(game.world.rules.buildRestricted);
    for (const char* const name : {"nowhere", "plainfield"}) {
        EXPECT_FALSE(start(name)) << name;
        EXPECT_TRUE(game.world.roster.players.empty());
    }
}

}  // namespace
}  // namespace vh::sim
