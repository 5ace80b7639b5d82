/*
 * Builds scenarios in memory, writes them out in the CRT format and plays them through the same
 * match setup that a real map goes through. A test edits the fixture's file and config first, then
 * calls start(), which saves the scenario and sets up the match; edits to the file after that have
 * no effect. Rules are judged once during the start and then once a second, so results are read
 * either straight after start() or after some ticks. The remaining tests compare what the lobby
 * says of a scenario with what the start does.
 */
#include "net/wire/bundle.h"
#include "sim/setup/scenario_texts.h"
#include "tests/sim/scenario/staged_map.h"
#include "tests/support/fault.h"

#include <gmock/gmock.h>

namespace vh::sim {
namespace {

using If = crt::ConditionCode;
using Do = crt::ActionCode;
using testing::ElementsAre;

// The code may be an enumerator or a bare number, which lets a test use a code that has no name.
// Arguments not given stay empty strings.
crt::Rule rule(auto code, std::array<std::string, 5> args = {}) {
    return {static_cast<std::int32_t>(code), args};
}

// Seats 0 and 2 are a team. Nobody is armed, so nothing happens that no rule does.
struct Played : test::StagedMap {
    // Units get their ids in this order, from 1. Home ends at cell 9, so unit 1 at cell 4 is
    // inside and unit 2 at cell 10 just outside.
    Played() {
        put("maps/stage.ota", "[GlobalHeader]{hasscenario=1;}");
        file.units = {{.typeName = "TarEng", .cellX = 4, .cellY = 4, .owner = 0},
                      {.typeName = "tareng", .cellX = 10, .cellY = 4, .owner = 0},
                      {.typeName = "screng", .cellX = 40, .cellY = 40, .owner = 1},
                      {.typeName = "tareng", .cellX = 4, .cellY = 40, .owner = 2}};
        file.regions = {{"Home", 4, 4, 9, 9}, {"Far", 40, 40, 50, 50}, {"Backwards", 9, 9, 4, 4}};
        file.ruleLists.resize(4);
        // Points into this very object, so a copied fixture would read the files of the one it was
        // copied from.
        config.dataSet = &data;
        config.mapName = "maps/stage.tnt";
        config.mapScenario = true;
        config.slots = {
            {.active = true, .team = 0}, {.active = true, .team = 1}, {.active = true, .team = 0}};
    }

    void add(int player, std::vector<crt::Rule> conditions, std::vector<crt::Rule> actions) {
        // List 0 belongs to no single seat and is reached with player -1; seat 0 has list 1.
        file.ruleLists[player + 1].push_back({std::move(conditions), std::move(actions)});
    }
    void atStart(int player, std::vector<crt::Rule> actions) {
        add(player, {rule(If::AtStart)}, std::move(actions));
    }
    void save() { (*files)["maps/stage.crt"] = crt::write(file); }
    std::vector<MapPoint> start() {
        save();
        return setupMatch(world, demo().types, config);
    }
    std::vector<std::string> heard() {
        std::vector<std::string> texts;
        for (const ScenarioScript::Message& message : drainMessages(world)) texts.push_back(message.text);
        return texts;
    }
    std::vector<int> outcomes() const {
        // The three seats come first and the match as a whole last.
        return {scenarioOutcome(world, 0), scenarioOutcome(world, 1), scenarioOutcome(world, 2),
                scenarioOutcome(world, wholeMatch)};
    }

    crt::Scenario file;
    MatchConfig config;
};

TEST(ScenarioRules, EachConditionHoldsInItsOwnSeconds) {
    const struct {
        crt::Rule condition;
        // The digits of the seconds in which the condition held, of 0 to 3. "23" for TimeAfter 1
        // shows that the comparison is strict.
        std::string seconds;
    } cases[] = {
        {rule(If::AtStart), "0"},
        {rule(If::TimeAfter, {"1"}), "23"},
        {rule(If::TimeBefore, {" +2 seconds"}), "01"},
        {rule(If::TimeBefore, {"99999999999"}), "0123"},
        {rule(If::TimerBelow, {"7", "1"}), "23"},
        {rule(If::TimerAbove, {"8", "2"}), "3"},
        {rule(If::TimerBelow, {"9", "1"}), ""},
        {rule(If::FlagAbove, {"Apple", "4"}), "0123"},
        {rule(If::FlagBelow, {"apple", "9"}), ""},
        {rule(If::UnitsInRegionAbove, {"0", "TARENG", "HOME"}), "01"},
        {rule(If::UnitsInRegionAbove, {"1", "no such type", "Anywhere"}), "01"},
        {rule(If::UnitsInRegionAbove, {"0", "screng", "anywhere"}), ""},
        {rule(If::UnitsInRegionBelow, {"1", "", "backwards"}), "0123"},
        {rule(If::UnitsInRegionBelow, {"1", "", "no such region"}), "0123"},
        {rule(If::MostUnitsInRegion, {"", "anywhere"}), "01"},
        {rule(If::FewestUnitsInRegion, {"", "far"}), ""},
        {rule(If::LossesAbove, {"0", ""}), "23"},
        {rule(If::LossesBelow, {"1", "screng"}), "0123"},
        {rule(If::MostLosses, {"tareng"}), "23"},
        {rule(If::MostKills, {"tareng"}), ""},
        {rule(If::EnemiesAbove, {"0"}), "012"},
        {rule(If::EnemiesBelow, {"1"}), "3"},
        {rule(If::ResourcesBelow, {"100"}), "0123"},
        {rule(If::ResourcesAbove, {"100"}), ""},
        {rule(26), ""},
    };
    // A few rows need the units to be understood. An unknown type name stands for all types, so
    // seat 0 has two units, more than 1, until one is destroyed. After that each seat has one, and
    // a tie is neither most nor fewest. A region with swapped corners holds nobody.
    for (const auto& [condition, seconds] : cases) {
        Played game;
        game.config.startMetal = 50;
        // Alpha and apple are one flag, told by the first letter in either case: the 1 added to
        // apple alone would not lift it above 4.
        game.atStart(0, {rule(Do::StartCountdown, {"7", "2"}), rule(Do::StartTimer, {"8", "0"}),
                         rule(Do::SetFlag, {"Alpha", "5"}), rule(Do::AddToFlag, {"1", "apple"})});
        // Stands before the rule under test, so in second 2 the unit is already gone when the
        // condition is judged.
        game.add(0, {rule(If::TimeAfter, {"1"})}, {rule(Do::DestroyUnits, {"", "home"})});
        game.add(0, {condition}, {rule(Do::ShowMessage, {"All"})});
        // Seat 1's rules come after those of seat 0, so its defeat in second 2 is seen by seat 0
        // only in second 3. Hence EnemiesAbove holds in "012".
        game.add(1, {rule(If::TimeAfter, {"1"})}, {rule(Do::Lose)});
        game.start();
        // Ends one tick before second 4 would be judged.
        game.run(119);
        std::string held;
        for (const auto& message : drainMessages(game.world)) held += std::to_string(message.tick / 30);
        EXPECT_EQ(held, seconds) << "code " << condition.opcode << ", " << condition.args[0];
    }
}

TEST(ScenarioRules, ChanceIsOnlyAskedWhenAllBeforeItHolds) {
    const auto draws = [](std::vector<crt::Rule> conditions) {
        Played game;
        game.add(-1, std::move(conditions), {});
        int count = 0;
        // Has to be set before start(), which judges the rules for the first time. Only draws with
        // the range of the rules' own dice are counted.
        game.world.runtime.randTrace = [&](const RandomDraw& draw) { count += draw.range == crtRandRange; };
        game.start();
        game.run(60);
        return count;
    };
    const int others = draws({});
    EXPECT_EQ(draws({rule(If::Never), rule(If::RandomPercent, {"100"})}), others);
    // Even a chance of 0 percent draws a number. A rule in the common list is judged for each of
    // three seats in seconds 0, 1 and 2, which makes nine draws; put behind Never, it makes none.
    EXPECT_EQ(draws({rule(If::RandomPercent, {"0"}), rule(If::Never)}), others + 3 * 3);
}

TEST(ScenarioRules, ActionsOnUnitsTakeEffectAtOnceAndEachLossCountsOnce) {
    Played game;
    // This neutral becomes unit 5, and the one the rule creates becomes unit 6.
    game.file.units.push_back({.typeName = "tarsol", .cellX = 46, .cellY = 46, .owner = crt::neutralOwner});
    game.atStart(
        0, {rule(Do::CreateUnit, {"tareng", "home"}), rule(Do::CaptureUnits, {"", "far"}),
            rule(Do::DamageUnits, {"screng", "100", "far"}), rule(Do::HealUnits, {"screng", "30", "far"}),
            rule(Do::DamageUnits, {"tarsol", "9999", "far"}), rule(Do::MoveUnits, {"", "home", "far"})});
    game.atStart(2, {rule(Do::DestroyUnits, {"", "anywhere"})});
    game.start();
    EXPECT_EQ(game.unit(6).x, Fixed::fromInt(7 * 16)) << "beside the one that stands on the first cell";
    // Units 1, 2 and 6 together with the captured 3 and 5. Number 5 still counts here, for all its
    // 9999 damage.
    EXPECT_EQ(game.living(0), 5);
    // 100 damage less 30 healed leaves 70.
    EXPECT_EQ(game.unit(3).health.floorInt(), game.unit(3).type->maxDamage - 1 - 70);

    game.run(1000);
    const std::vector<ScenarioPlayer>& players = game.world.scripts.scenario->players;
    EXPECT_THAT(players[0].losses.byType, ElementsAre(std::pair("tarsol", 1)));
    // To be captured counts as a loss for the former owner, once, although the unit itself lives
    // on under seat 0.
    EXPECT_THAT(players[1].losses.byType, ElementsAre(std::pair("screng", 1)));
    EXPECT_THAT(players[2].losses.byType, ElementsAre(std::pair("tareng", 1)));
    // Far begins at cell 40, which is 640, so the new unit has walked there from Home.
    EXPECT_GT(game.unit(6).z, Fixed::fromInt(600));
    EXPECT_THAT(game.outcomes(), ElementsAre(0, 0, 0, 0)) << "to own nothing is no defeat";
}

TEST(ScenarioRules, TheFirstDecisionStandsAndOnlyLosingTakesUnits) {
    Played game;
    game.atStart(0, {rule(Do::TeamWins)});
    // Comes in second 1, after seats 0 and 2 have won. It can still take their units but not their
    // victory.
    game.add(1, {rule(If::TimeAfter, {"0"})}, {rule(Do::EnemiesLose)});
    game.start();
    EXPECT_EQ(game.living(1), 1);
    game.run(30);
    // The match as a whole stays open because seat 1 is undecided.
    EXPECT_THAT(game.outcomes(), ElementsAre(1, 0, 1, 0));
    EXPECT_EQ(game.living(0) + game.living(2), 0);
    EXPECT_EQ(game.world.roster.winningTeam, -1);

    applyEvent(game.world, {net::EventKind::Left, 1});
    game.run(1);
    // Leaving counts as the defeat of seat 1, which settles the last open seat and with it the
    // match. The winners need no units left for that.
    EXPECT_THAT(game.outcomes(), ElementsAre(1, -1, 1, 1));
    EXPECT_EQ(game.living(1), 0);
    EXPECT_EQ(game.world.roster.winningTeam, 0);
}

TEST(ScenarioRules, ASeatHearsItsOwnMessagesAndNeitherThatNorABrokenLogChangesTheMatch) {
    Played seated, watching;
    seated.config.localSeat = 1;
    // The trace throws each time it is called, and the match must go on as if nothing had
    // happened.
    seated.config.ruleTrace = [](int, int, int, int, const crt::Rule*) {
        throw std::runtime_error("disk full");
    };
    for (Played* const game : {&seated, &watching}) {
        // Without conditions the rule would hold each second. DisableGroup lets it run once, and
        // the actions after it in the same rule are still carried out. Subtracting 1 from the
        // smallest 32-bit number wraps to the largest, 2147483647.
        game->add(0, {},
                  {rule(Do::DisableGroup), rule(Do::ShowMessage, {"Player 1", "one"}),
                   rule(Do::ShowMessage, {"Player 12", "nobody"}), rule(Do::SetFlag, {"f", "-2147483648"}),
                   rule(Do::SubtractFromFlag, {"1", "f"}), rule(Do::ShowFlag, {"Player 2", "<", "f", ">"})});
        game->start();
        game->run(60);
    }
    EXPECT_THAT(seated.heard(), ElementsAre("<2147483647>"));
    // With no seat of its own the watcher hears everything, even what is meant for a player 12
    // that does not exist.
    EXPECT_THAT(watching.heard(), ElementsAre("one", "nobody", "<2147483647>"));
    EXPECT_EQ(seated.world.stateHash(), watching.world.stateHash());
    // Shows that the hash covers the flags; otherwise the equality above would prove little.
    ++seated.world.scripts.scenario->players[0].flags['g'];
    EXPECT_NE(seated.world.stateHash(), watching.world.stateHash());
}

TEST(ScenarioSetUp, PlacedUnitsReplaceCommandersAndTheirOwnersHaveAnEconomy) {
    Played game;
    game.put("maps/stage.ota", "[GlobalHeader]{hasscenario=1;useonlyunits=STAGE.tdf;}");
    game.put("maps/stage.tdf", "[TARSOL]{} [unknown]{}");
    game.file.typeSettings = {{.typeName = "TARENG", .armorPercent = 200}};
    // Together with the 200 percent of the type this would be 50 * 2 = 100, but the factor comes
    // out as 20.
    game.file.units[0].armorPercent = 5000;
    game.file.units[0].healthPercent = 50;
    game.file.units.push_back({.typeName = "tarsol", .cellX = 63, .cellY = 63, .owner = 1});
    game.config.startEnergy = 10;
    // The start lies midway between the units of seat 0. Cell 4 gives 4 * 16 + 16 = 80 and cell 10
    // gives 176, whose mean is 128.
    EXPECT_EQ(game.start().front(), MapPoint(128, 80));
    EXPECT_EQ(game.living(0), 2);
    EXPECT_FLOAT_EQ(game.unit(1).hits.armourFactor, 20);
    EXPECT_LT(game.unit(1).health.floorInt() * 2, game.unit(1).type->maxDamage);
    // The list names a unit that does not exist, which is passed over here, whereas a map marked
    // as authored is refused for it.
    EXPECT_THAT(game.world.rules.buildRestrictions, ElementsAre("tarsol"));
    game.run(90);
    EXPECT_GT(game.world.roster.players[1].economy.energy, 10);

    Played rulesOnly, notAsked;
    // With no units placed the commanders appear as usual, and early enough for the rules judged
    // during the start to find one.
    rulesOnly.file.units.clear();
    rulesOnly.add(0, {rule(If::UnitsInRegionAbove, {"0", "tarcmd", "anywhere"})}, {rule(Do::Win)});
    rulesOnly.start();
    EXPECT_EQ(scenarioOutcome(rulesOnly.world, 0), verdict::won);
    notAsked.config.mapScenario = false;
    notAsked.start();
    EXPECT_FALSE(hasScenarioOutcomes(notAsked.world));
}

TEST(ScenarioSetUp, TheLobbyForeseesWhatTheStartRefuses) {
    const auto listed = [](const char* name) {
        // Returns a change to the fixture that marks the map as authored and names the given Use
        // Only file. It does not create stage.tdf, so a test has to add that where it should be
        // found.
        return [name](Played& game) {
            game.put("maps/stage.ota",
                     "[VHPlaytest]{authoredscenario=1;} [GlobalHeader]{hasscenario=1;useonlyunits=" +
                         std::string(name) + ";}");
            game.put("maps/other.tdf", "");
        };
    };
    const struct {
        std::function<void(Played&)> spoil;
        // The fault is what the start throws, the reason the last line the lobby shows. They can
        // differ: a unit outside the map or a missing seat gives no reason, and a lone tarsol
        // gives a reason though the match starts.
        std::string fault, reason;
    } cases[] = {
        {[](Played&) {}, "none", ""},
        {[](Played& game) { game.file.version = 7; }, "Scenario CRT file is damaged",
         "SCENARIO FILE IS DAMAGED"},
        {[](Played& game) { game.file.units[0].owner = 11; },
         "Scenario owner is outside the supported player range", "SCENARIO OWNER IS INVALID"},
        {[](Played& game) { game.file.units[0].typeName = "Moa"; }, "Scenario unit type is missing: Moa",
         "MOA"},
        {[](Played& game) { game.file.units[0].cellX = 64; }, "Scenario unit is outside the map: TarEng", ""},
        {[](Played& game) { game.config.slots.pop_back(); },
         "Seat player 3 in the lobby to play this scenario", ""},
        {[](Played& game) { game.file.units = {{.typeName = "tarsol"}}; }, "none", "(NO FIGHTER OR BUILDER)"},
        {listed("../stage.tdf"), "Authored Use Only file must be a map companion: ../stage.tdf",
         "../STAGE.TDF"},
        {listed("other.tdf"), "Authored Use Only file must match the map name: other.tdf", "OTHER.TDF"},
        {listed("stage.tdf"), "Missing authored Use Only file: maps/stage.tdf", "STAGE.TDF"},
        {[&](Played& game) { listed("stage.tdf")(game), game.put("maps/stage.tdf", "[moa]{}"); },
         "Unknown authored Use Only unit: moa", "MOA"},
    };
    for (const auto& [spoil, fault, reason] : cases) {
        Played game;
        spoil(game);
        // Must come before the inspection, since start() also writes the scenario file that the
        // lobby reads. The file is saved before the setup can throw.
        EXPECT_EQ(test::faultOf([&] { game.start(); }), fault);
        const auto reasons =
            scenarioReason(inspectScenario(game.data, "maps/stage.tnt", &Played::demo().types));
        EXPECT_EQ(reasons.empty() ? "" : reasons.back(), reason) << fault;
    }
}

TEST(ScenarioSetUp, SeatsAreListedInRunsAndCountedWhenTheListIsTooLong) {
    // Sixteen bits are set but only ten seats exist, so the rest are ignored. A run of two is
    // written as two numbers, as the next line shows.
    EXPECT_EQ(seatList(0xFFFF), "1-10");
    EXPECT_EQ(seatList(0x300), "9 10");
    ScenarioInfo info;
    info.placedUnits = 7;
    // Bits 0, 2, 3, 5, 6, 7 and 9, that is seats 1, 3, 4, 6 to 8 and 10: seven in all.
    info.unitSeats = 0x2ED;
    const std::vector<ScenarioLine> lines = scenarioSummary(info, TextForm::Short);
    ASSERT_EQ(lines.size(), 3U);
    EXPECT_EQ(lines[0].text, "UNITS PLACED FOR 7 SEATS");
    EXPECT_EQ(lines[1].text, "NEEDS SEATS 1 3 4 6-8 10");
    EXPECT_TRUE(lines[2].warning);
}

TEST(ScenarioRules, CannotMakeAndUnmakeUnitsForEver) {
    Played game;
    game.add(0, {rule(If::Always)},
             {rule(Do::CreateUnit, {"screng", "home"}), rule(Do::DestroyUnits, {"screng", "home"})});
    game.start();
    game.run(90);
    const std::int32_t made = game.world.roster.nextUnitId;
    game.run(90);
    EXPECT_GT(game.world.roster.nextUnitId, made);
    // Leaves room for one more id. The rule would ask for ten in the time that follows, yet the
    // counter stops at a million.
    game.world.roster.nextUnitId = 999'999;
    game.run(300);
    EXPECT_EQ(game.world.roster.nextUnitId, 1'000'000);
}

}  // namespace
}  // namespace vh::sim
