// Single tasks of a brain, in small scenes.

#include "server/ai/air_task.h"
#include "server/ai/build_choice.h"
#include "server/ai/builder_task.h"
#include "server/ai/coarse_grid.h"
#include "server/ai/defence.h"
#include "server/ai/detours.h"
#include "server/ai/economy_task.h"
#include "server/ai/flood.h"
#include "server/ai/marching.h"
#include "server/ai/neighbours.h"
#include "server/ai/order_reading.h"
#include "server/ai/site_plan.h"
#include "server/ai/site_search.h"
#include "server/ai/squads.h"
#include "server/ai/stocktaking.h"
#include "server/ai/strikes.h"
#include "server/ai/yards.h"
#include "sim/commands/commands.h"
#include "sim/economy/metal.h"
#include "sim/planes/blocking.h"
#include "sim/planes/nav_classes.h"
#include "sim/units/units.h"
#include "tests/support/ai/ai_match.h"
#include "tests/support/data_set.h"

#include <gtest/gtest.h>

namespace vh::ai {
namespace {

using net::AiLevel;
using net::Cmd;
using Commands = std::vector<net::Command>;

// Player 0 has a brain whose tasks the test runs one by one. The commanders are units 1 and 2, and hold their
// fire.
struct Scene {
    Scene(const std::string& map, AiLevel level)
        : match(files, {map, {test::idle, test::idle}, 2}), brain(0, 1, files.types, temperOf(level)) {
        brain.survey = surveyMap(world, files.types);
        for (sim::Unit& commander : world.roster.units) commander.standing.fireOrder = sim::fire_order::holds;
        match.playUntil(90);
    }

    UnitId add(const std::string& name, Point at, int owner = 0) {
        const UnitType& type = *files.types.find(name);
        return sim::units::spawn(world, &type, at.x, at.z, 0.0f, owner, true);
    }
    UnitType& change(const std::string& name) { return const_cast<UnitType&>(*files.types.find(name)); }
    Point at(UnitId id) const { return positionOf(*world.unit(id)); }
    void wait(Tick ticks) { match.playUntil(world.clock.tick + ticks); }
    void earn(float metal, float energy) {
        sim::PlayerEconomy& funds = world.roster.players[0].economy;
        funds.metal = funds.metalStorage = 5000;
        funds.energy = funds.energyStorage = 50000;
        funds.metalIncome = metal;
        funds.energyIncome = energy;
    }

    // The brain then knows of no other ore.
    Point leaveOneDeposit(const sim::CellRect& deposit) {
        stampFeatureMetal(world.economy, deposit, 200, world.terrain.mapWidth, world.terrain.mapHeight);
        MapSurvey survey = *brain.survey;
        survey.oreCells.clear();
        for (std::int32_t z = deposit.z; z < deposit.z + deposit.height; ++z)
            for (std::int32_t x = deposit.x; x < deposit.x + deposit.width; ++x)
                survey.oreCells.push_back({x, z});
        brain.survey = std::make_shared<const MapSurvey>(survey);
        return centreOf(deposit);
    }

    // Runs a task on fresh counts, and applies what it says.
    Commands run(const std::function<void(Turn&)>& task) {
        Commands given;
        const Emit emit = [&](const net::Command& command) { given.push_back(command); };
        Turn turn(world, brain, world.clock.tick + 1, emit);
        assignSquads(turn);
        countBase(turn);
        appraiseTypes(turn);
        task(turn);
        for (const net::Command& command : given) applyCommand(world, files.types, command);
        return given;
    }
    std::string choiceOf(const std::string& builder) {
        const KnownType* chosen = nullptr;
        run([&](Turn& turn) { chosen = choose(turn, *brain.types.find(builder), *brain.base.centre); });
        return chosen ? chosen->type->name : "";
    }
    // How often a factory chooses each type.
    std::map<std::string, int> drawsOf(const std::string& factory) {
        std::map<std::string, int> chosen;
        for (int draw = 0; draw < 100; ++draw) ++chosen[choiceOf(factory)];
        return chosen;
    }

    test::GameFiles files{test::demoInstallation()};
    test::AiMatch match;
    sim::World& world = match.world;
    Brain brain;
};

auto countOf(const Commands& commands, Cmd type) {
    return std::ranges::count(commands, type, &net::Command::type);
}

TEST(AiChoice, ClimbsFromExtractorsToTheGreatWeapons) {
    Scene scene("broadlevels", AiLevel::Hard);
    scene.earn(20, 900);
    const std::pair<const char*, const char*> rungs[] = {
        {"tarcmd", "tarmex"}, {"tarcmd", "tarmex"}, {"tarcmd", "tarsol"}, {"tarcmd", "tarfac"},
        {"tarfac", "tarwri"}, {"tareng", "tarfac"}, {"tareng", "tarfac"}, {"tareng", "tarfac"},
        {"tarcmd", "taryrd"}, {"tarwri", "tarant"}, {"tarwri", "tarnuk"}, {"tarwri", "targun"}};
    for (int tank = 0; tank < 16; ++tank) {
        EXPECT_NE(scene.choiceOf("tarfac"), "tarwri") << "the army comes first";
        scene.add("tartnk", {600 + 50 * static_cast<float>(tank), 1000});
    }
    float x = 600;
    for (const auto& [builder, expected] : rungs) {
        ASSERT_EQ(scene.choiceOf(builder), expected) << x;
        scene.add(expected, {x += 160, 1200});
    }
    scene.add("scrnuk", {4000, 4000}, 1);
    EXPECT_EQ(scene.choiceOf("tarwri"), "tarant") << "a second one once the enemy has a silo";
}

TEST(AiChoice, BringsAFactoryAlsoWhereThereIsOreForOneExtractorOnly) {
    Scene scene("plainfield", AiLevel::Passive);
    scene.earn(2, 90);
    scene.add("tarmex", {360, 200});
    scene.add("tarsol", {128, 128});
    EXPECT_EQ(scene.choiceOf("tarcmd"), "tarmex");
    for (KnownType& known : scene.brain.types)
        if (known.type->extractsMetal != 0) known.sites.noSiteUntil = SiteMemory::never;
    EXPECT_EQ(scene.choiceOf("tarcmd"), "tarfac");
    scene.add("tarfac", {200, 400});
    EXPECT_EQ(scene.choiceOf("tarcmd"), "tarmak");
    scene.add("tarmak", {128, 300});
    EXPECT_EQ(scene.choiceOf("tarcmd"), "tarsol") << "there is no energy for two of them";
}

TEST(AiChoice, IsPowerBeforeAnythingThatWouldWaitForIt) {
    Scene scene("broadlevels", AiLevel::Normal);
    scene.earn(2, 90);
    scene.world.roster.players[0].economy.energyExpense = 200;
    for (const char* name : {"tarmex", "tarmex", "tarsol", "tarfac"})
        scene.add(name, {600 + 160 * static_cast<float>(scene.world.roster.nextUnitId), 1200});
    EXPECT_EQ(scene.choiceOf("tarcmd"), "tarmex") << "the stores still last";
    scene.world.roster.players[0].economy.energy = 2000;
    EXPECT_EQ(scene.choiceOf("tarcmd"), "tarsol");
}

TEST(AiChoice, KnowsSeaplaneYardsCostlyGunsAndDownloads) {
    Scene scene("broadlevels", AiLevel::Hard);
    scene.change("tarair").minWaterDepth = 10;
    std::erase(scene.change("tarcmd").buildOptions, "tarair");
    scene.change("tarnuk").weapons = scene.change("targun").weapons;
    scene.change("tarnuk").buildCostMetal = 10000;
    scene.change("tarant").downloadable = true;
    Brain brain(0, 1, scene.files.types, temperOf(AiLevel::Hard));
    for (KnownType& known : brain.types) scene.brain.types.of(*known.type).facts = known.facts;
    scene.brain.temper.campaign = true;
    scene.earn(60, 1500);
    EXPECT_EQ(scene.choiceOf("tarfac"), "tareng")
        << "it can build a seaplane yard, and so goes before the wright";
    float x = 600;
    for (const char* name :
         {"tarmex", "tarmex", "tarsol", "tarfac", "tarfac", "tarfac", "targun", "targun", "targun"})
        scene.add(name, {x += 160, 1200});
    EXPECT_EQ(scene.choiceOf("tarwri"), "tarnuk");
    for (int more = 0; more < 6; ++more) scene.add("tarfac", {x += 160, 1200});
    EXPECT_EQ(scene.choiceOf("tareng"), "tarair");
}

TEST(AiChoice, LeavesItAtAFewTanksOnAnIsland) {
    Scene scene(test::randomMap(mapgen::worlds::archipelago, 3), AiLevel::Normal);
    scene.earn(20, 900);
    const Point home = scene.at(1);
    for (float x : {-64, 0, 64, 128}) scene.add("tartnk", home + Point{x, 96});
    for (int i = 0; i < 10; ++i) scene.add("tareng", home + Point{32.0f * static_cast<float>(i), -96});
    EXPECT_EQ(scene.drawsOf("tarfac")["tarhov"], 100);
    scene.add("scrtnk", home + Point{0, 200}, 1);
    EXPECT_EQ(scene.drawsOf("tarfac")["tarhov"], 100) << "whoever passes by is soon gone";
    scene.add("scrsol", home + Point{0, 300}, 1);
    EXPECT_GT(scene.drawsOf("tarfac")["tartnk"], 0) << "somebody has settled there";
}

// His army never grows there, so he must not wait for one.
TEST(AiChoice, BringsMasterBuildersWhereNobodyCanGetAtTheEnemy) {
    Scene scene(test::randomMap(mapgen::worlds::archipelago, 3), AiLevel::Hard);
    scene.earn(20, 900);
    const Point home = scene.at(1);
    for (float x : {-64, 0, 64, 128}) scene.add("tartnk", home + Point{x, 96});
    EXPECT_NE(scene.choiceOf("tarfac"), "tarwri") << "hovercraft cross the water";
    scene.brain.types.of(scene.change("tarhov")).sites.noSiteUntil = SiteMemory::never;
    EXPECT_EQ(scene.choiceOf("tarfac"), "tarwri");
}

TEST(AiChoice, IsNoBomberOnceOnlyASubmarineIsLeft) {
    Scene scene("sevenweirs", AiLevel::Normal);
    const UnitType& submarine = scene.change("tarsub");
    Point sea{800, 800};
    while (!isPassable(navFor(scene.world.terrain, &submarine), cellsAround(sea, 3, 3))) sea.x += 16;
    const auto reaches = [&](const char* name) {
        bool answer = false;
        scene.run([&](Turn& turn) { answer = reachesEnemies(turn, scene.change(name), sea); });
        return answer;
    };
    scene.world.rules.commanderDeathContinues = true;
    scene.add("scrsub", sea, 1);
    EXPECT_TRUE(reaches("tarbmr")) << "the commander lives";
    scene.world.unit(2)->health = {};
    scene.wait(1);
    EXPECT_FALSE(reaches("tarbmr"));
    EXPECT_TRUE(reaches("tarsub"));
}

// On a small map it would stand before his neighbour's door.
TEST(AiChoice, LetsADefendersArmyGrowInPeaceOnlyAsLargeAsItsGround) {
    Scene scene("plainfield", AiLevel::AbsurdlyDefensive);
    scene.run(noteHomes);
    scene.earn(10, 300);
    const Point home = scene.at(1), middle = toward(home, scene.at(2), distance(home, scene.at(2)) / 2);
    for (int i = 0; i < 10; ++i) scene.add("tareng", home + Point{32.0f * static_cast<float>(i), 96});
    for (int i = 0; i < 8; ++i) {
        EXPECT_NE(scene.choiceOf("tarfac"), "") << i;
        scene.add("tartnk",
                  middle + Point{40.0f * static_cast<float>(i - 4), -40.0f * static_cast<float>(i - 4)});
    }
    EXPECT_EQ(scene.choiceOf("tarfac"), "");
    scene.brain.army.atWarUntil = scene.world.clock.tick + 100;
    EXPECT_NE(scene.choiceOf("tarfac"), "");
}

TEST(AiChoice, OfADefenderIsNoArtilleryThatReachesTheNeighbourFromTheBase) {
    for (const auto& [map, hasRoom] : {std::pair("plainfield", false), std::pair("alderbrook", true)}) {
        Scene scene(map, AiLevel::Defensive);
        scene.earn(20, 900);
        const Point home = scene.at(1);
        scene.run(noteHomes);
        for (int i = 0; i < 10; ++i) scene.add("tareng", home + Point{16.0f * static_cast<float>(i), -96});
        EXPECT_EQ(scene.drawsOf("tarfac")["tarart"] > 0, hasRoom) << map;
    }
}

TEST(AiChoice, IsWhatCanFightTheEnemy) {
    Scene scene("alderbrook", AiLevel::Normal);
    scene.earn(20, 900);
    const Point home = scene.at(1);
    for (int i = 0; i < 10; ++i) scene.add("tareng", home + Point{16.0f * static_cast<float>(i), -96});
    for (int i = 0; i < 4; ++i) scene.add("taraac", home + Point{32.0f * static_cast<float>(i), 96});
    std::map<std::string, int> chosen = scene.drawsOf("tarfac");
    EXPECT_EQ(chosen["taraac"], 0) << "nobody flies";
    EXPECT_EQ(chosen["tarrez"], 0) << "it is unarmed";
    scene.add("scrbmr", home + Point{0, 600}, 1);
    EXPECT_GT(scene.drawsOf("tarfac")["taraac"], 0);
}

TEST(AiEconomy, SwitchesMakersAndStocksSilos) {
    Scene scene("broadlevels", AiLevel::Hard);
    const UnitId maker = scene.add("tarmak", {1200, 1200}), silo = scene.add("tarnuk", {1400, 1200}),
                 shield = scene.add("tarant", {1600, 1200});
    for (int second = 0; second < 10; ++second) {
        scene.earn(20, 900);
        scene.run(taskEconomy);
    }
    EXPECT_TRUE(scene.world.unit(maker)->activated);
    EXPECT_EQ(scene.world.unit(silo)->weapons.stockJobs[0].queued, 1);
    EXPECT_EQ(scene.world.unit(shield)->weapons.stockJobs[0].queued, 2);
    scene.world.roster.players[0].economy.energy = 10000;
    scene.run(taskEconomy);
    EXPECT_FALSE(scene.world.unit(maker)->activated);
}

TEST(AiEconomy, GivesUpASubmarineForWhichTheYardIsTooShallow) {
    Scene scene("sevenweirs", AiLevel::Normal);
    const UnitId yard = scene.add("taryrd", {1136, 368});
    scene.run([&](Turn& turn) { turn.train(yard, "tarsub"); });
    for (int second = 0; second < 60; ++second) {
        scene.earn(20, 900);
        scene.run(taskEconomy);
        scene.wait(30);
    }
    EXPECT_GT(scene.match.countOf(0, "shp"), 0);
}

// He can have taken it over. One has room for fighters only, and the other for nothing at all.
TEST(AiEconomy, MakesDoWithAFactoryAtTheEdgeOrBuildsAnother) {
    Scene scene("plainfield", AiLevel::Normal);
    const UnitId loft = scene.add("tarair", {368, 896}), works = scene.add("tarfac", {608, 928});
    scene.run([&](Turn& turn) {
        turn.train(loft, "tarbmr");
        turn.train(works, "tartnk");
    });
    for (int second = 0; second < 60; ++second) {
        scene.earn(20, 900);
        scene.run(taskEconomy);
        scene.wait(30);
    }
    EXPECT_GT(scene.match.countOf(0, "ftr"), 0);
    EXPECT_EQ(scene.world.unit(works)->factory.productionQueue.size(), 0U);
    scene.run([&](Turn& turn) { EXPECT_EQ(censusOf(turn).of(Kind::Factory), 1); });
}

TEST(AiSites, OfFactoriesLeaveTheRimOfTheMapFree) {
    for (const AiLevel level : {AiLevel::Normal, AiLevel::RetailMedium}) {
        Scene scene("plainfield", level);
        const UnitId builder = scene.add("tareng", {512, 880});
        int found = 0;
        for (const char* kind : {"tarfac", "tarair"})
            for (int search = 0; search < 100; ++search)
                scene.run([&](Turn& turn) {
                    scene.brain.base.centre = Point{512, 880};
                    const std::optional<Point> site =
                        SiteSearch(turn, *scene.world.unit(builder), *scene.brain.types.find(kind), 0)
                            .findSite();
                    found += site.has_value();
                    EXPECT_FALSE(site && site->z > 880) << kind << " at " << site->x << ", " << site->z;
                });
        EXPECT_GT(found, 100);
    }
}

TEST(AiSites, LeaveTheOnlyGapInAFactorysWallOpen) {
    Scene scene("plainfield", AiLevel::Normal);
    const UnitId factory = scene.add("tarfac", {656, 176}), builder = scene.add("tareng", {656, 520});
    // A wall about the factory and its lane, with a gap of four cells in the south.
    for (const sim::CellRect wall :
         {sim::CellRect{32, 4, 18, 1}, {32, 4, 1, 26}, {49, 4, 1, 26}, {32, 29, 7, 1}, {43, 29, 7, 1}})
        blockCells(scene.world, wall, true);
    int found = 0;
    for (int search = 0; search < 200; ++search)
        scene.run([&](Turn& turn) {
            scene.brain.base.centre = Point{656, 480};
            scene.brain.builders.landLattice = drawLattice(scene.brain.dice, 10);
            const std::optional<Point> site =
                SiteSearch(turn, *scene.world.unit(builder), *scene.brain.types.find("tarsol"), 0).findSite();
            found += site.has_value();
            EXPECT_FALSE(site && axisDistance(*site, {656, 472}) < 32) << site->x << ", " << site->z;
        });
    EXPECT_GT(found, 150);

    const UnitId tank = builder + 1;
    scene.run([&](Turn& turn) { turn.train(factory, "tartnk"); });
    scene.wait(900);
    scene.run([&](Turn& turn) { turn.move(tank, {850, 560}); });
    scene.wait(900);
    EXPECT_LT(distance(scene.at(tank), {850, 560}), 32);
}

TEST(AiSites, LeaveACommanderAWayOutFromBetweenHisPumpsAtSea) {
    Scene scene(test::randomMap(mapgen::worlds::water, 1), AiLevel::Normal);
    const Point middle = centreOf(cellAt(scene.at(1))), gap = middle + Point{0, -48};
    for (const Point offset : {Point{-48, 0}, {48, 0}, {0, 48}}) scene.add("tarmex", middle + offset);
    std::optional<Point> site;
    scene.run([&](Turn& turn) {
        scene.brain.base.centre = gap;
        site = SiteSearch(turn, *scene.world.unit(1), *scene.brain.types.find("tartid"), 0).findSite();
    });
    ASSERT_TRUE(site);
    scene.add("tartid", *site);
    const Point goal = middle + Point{0, 300};
    scene.run([&](Turn& turn) { turn.move(1, goal); });
    scene.wait(900);
    EXPECT_LT(distance(scene.at(1), goal), 100);
}

// On a map that is the same for both sides, one of them would have less metal.
TEST(AiSites, OfExtractorsCoverAWholeDepositFromAllSides) {
    Scene scene("broadlevels", AiLevel::Normal);
    const Point deposit = scene.leaveOneDeposit({90, 90, 3, 3});
    for (const Point away : {Point{-500, -500}, {500, -500}, {-500, 500}, {500, 500}}) {
        const UnitId builder = scene.add("tareng", deposit + away);
        scene.run([&](Turn& turn) {
            const KnownType& extractor = *scene.brain.types.find("tarmex");
            EXPECT_EQ(SiteSearch(turn, *scene.world.unit(builder), extractor, 1000).findSite(), deposit)
                << away.x << ", " << away.z;
        });
    }
}

TEST(AiSites, LeaveTheSecondGapOpenOnceSomebodyElseTakesTheFirst) {
    Scene scene("broadlevels", AiLevel::Normal);
    scene.add("tarfac", {1696, 1216});
    const UnitId builder = scene.add("tareng", {1890, 1360});
    // The gaps are in the south and in the east.
    for (const sim::CellRect wall : {sim::CellRect{97, 69, 18, 1},
                                     {97, 69, 1, 26},
                                     {114, 69, 1, 14},
                                     {114, 87, 1, 8},
                                     {97, 94, 7, 1},
                                     {108, 94, 7, 1}})
        blockCells(scene.world, wall, true);
    const Point south{1696, 1512}, east{1832, 1360};
    const KnownType& power = *scene.brain.types.find("tarsol");
    const auto takesEast = [&](Turn& turn) {
        scene.brain.base.centre = east;
        scene.brain.builders.landLattice = drawLattice(scene.brain.dice, 10);
        const std::optional<Point> site = SiteSearch(turn, *scene.world.unit(builder), power, 0).findSite();
        return site && axisDistance(*site, east) < 32;
    };
    int before = 0, after = 0;
    for (int second = 0; second < 10; ++second)
        scene.run([&](Turn& turn) {
            for (int search = 0; search < 40; ++search) before += takesEast(turn);
            noteSite(turn, *power.type, south);
            for (int search = 0; search < 40; ++search) after += takesEast(turn);
        });
    EXPECT_GT(before, 0);
    EXPECT_EQ(after, 0);
}

TEST(AiSites, KnowThatNobodyLeavesAFactoryOverTheRimOfTheMap) {
    Scene scene("alderbrook", AiLevel::Normal);
    scene.run([&](Turn& turn) {
        const auto letsOutAt = [&](Point site) {
            return leadsOut(turn, {.walker = *scene.files.types.find("tartnk"),
                                   .at = site,
                                   .factory = scene.files.types.find("tarfac")});
        };
        EXPECT_TRUE(letsOutAt({1536, 1700}));
        EXPECT_FALSE(letsOutAt({1536, 1888}));
    });
}

TEST(AiBuilders, TellBeingShutInFromBeingCutOff) {
    Scene scene("broadlevels", AiLevel::Normal);
    scene.add("tarfac", {1200, 1200});
    const UnitId builder = scene.add("tareng", {2400, 2400});
    const auto reachWithin = [&](std::int32_t cells) {
        const std::int32_t low = 150 - cells, high = 150 + cells, side = 2 * cells + 1;
        for (const sim::CellRect wall : {sim::CellRect{low, low, side, 1},
                                         {low, high, side, 1},
                                         {low, low, 1, side},
                                         {high, low, 1, side}})
            blockCells(scene.world, wall, true);
        Reach reach{};
        scene.run([&](Turn& turn) { reach = builderReach(turn, *scene.world.unit(builder)); });
        return reach;
    };
    EXPECT_EQ(reachWithin(26), Reach::CutOff);
    EXPECT_EQ(reachWithin(8), Reach::ShutIn);
}

TEST(AiBuilders, AvoidASiteWhereNothingBeganAndStopWhoNeverArrives) {
    Scene scene("alderbrook", AiLevel::Normal);
    const Commands first = scene.run(taskBuilders);
    scene.run([](Turn& turn) { turn.stop(1); });
    const Commands second = scene.run(taskBuilders);
    ASSERT_EQ(countOf(first, Cmd::Build) + countOf(second, Cmd::Build), 2);
    EXPECT_GE(distance({first[0].x, first[0].z}, {second[0].x, second[0].z}), 96);

    scene.world.unit(1)->paralysisTicks = 5000;
    scene.wait(2700);
    EXPECT_TRUE(scene.run(taskBuilders).empty());
    scene.wait(1);
    EXPECT_EQ(countOf(scene.run(taskBuilders), Cmd::Stop), 1);
}

TEST(AiBuilders, StayAwayForLongerEachTimeThatOneHasDied) {
    Scene scene("broadlevels", AiLevel::Normal);
    scene.brain.commander.alarmUntil = 1000000;  // He looks for sites, and builds nothing.
    const KnownType& extractor = *scene.brain.types.find("tarmex");
    const Point deposit = scene.leaveOneDeposit({90, 90, 3, 3});
    const auto minutesAfterDeath = [&] {
        const UnitId builder = scene.add("tareng", deposit);
        scene.brain.builders.issued[builder] = {extractor.type, deposit};
        scene.run(assignSquads);
        scene.world.unit(builder)->health = {};
        int minutes = -1;
        for (bool goes = false; !goes; ++minutes) {
            scene.wait(minutes < 0 ? 1 : 1800);
            scene.run([&](Turn& turn) {
                taskBuilders(turn);
                goes = SiteSearch(turn, *scene.world.unit(1), extractor, 4000).findSite().has_value();
            });
        }
        return minutes;
    };
    EXPECT_EQ(minutesAfterDeath(), 3);
    EXPECT_EQ(minutesAfterDeath(), 6);
}

TEST(AiBuilders, OfADefenderPatrolOnTheFarSideOfTheNeighbour) {
    Scene scene("plainfield", AiLevel::Passive);
    scene.run(noteHomes);
    const Point home = scene.at(1), other = scene.at(2);
    scene.add("tarfac", toward(home, other, 150));
    for (float x : {0, 40, 80, 120}) scene.add("tareng", home + Point{x, 60});
    const Commands given = scene.run(taskBuilders);
    const auto patrol = std::ranges::find_if(
        given, [](const net::Command& command) { return command.unit == 1 && command.type == Cmd::Move; });
    ASSERT_NE(patrol, given.end());
    EXPECT_GE(distance({patrol->x, patrol->z}, other), distance(home, other) * 0.85f);
}

TEST(AiBuilders, ClearWrecksAwayWhereNoRoomIsLeftForAFactory) {
    Scene scene("plainfield", AiLevel::Normal);
    scene.earn(2, 90);
    const Point home = scene.at(1);
    scene.add("tarmex", home + Point{200, 0});
    scene.add("tarsol", home + Point{200, 100});
    for (float x : {-100, 0, 100}) {
        sim::Unit& tank = *scene.world.unit(scene.add("scrtnk", home + Point{x, 150}, 1));
        tank.health = {};
        tank.death.deathCause = sim::death_cause::killed;
    }
    scene.wait(60);
    const std::size_t wrecks = scene.world.combat.corpseByCell.size();
    ASSERT_GT(wrecks, 0U);
    for (KnownType& known : scene.brain.types)
        if (known.type->extractsMetal != 0) known.sites.noSiteUntil = SiteMemory::never;
    for (float z = 0; z < 1100; z += 96)
        for (float x = 0; x < 1100; x += 96) scene.brain.builders.avoidSites.push_back({{x, z}, 100000});
    EXPECT_EQ(countOf(scene.run(taskBuilders), Cmd::Reclaim), wrecks);
}

TEST(AiBuilders, PutUpATowerBeforeRaidersComeAndThenGoOn) {
    for (const auto& [level, isWary] : {std::pair(AiLevel::Normal, true), {AiLevel::Easy, false}}) {
        Scene scene("broadlevels", level);
        scene.run(noteHomes);
        const Point home = scene.at(1);
        scene.add("tarsol", home + Point{0, 160});
        const Commands first = scene.run(taskBuilders);
        ASSERT_EQ(countOf(first, Cmd::Build), 1);
        scene.add("scrtnk", home + Point{0, 1100}, 1);
        const Commands given = scene.run(taskBuilders);
        ASSERT_EQ(countOf(given, Cmd::Build), isWary);
        if (!isWary) continue;
        EXPECT_EQ(given[0].typeText(), "tarlit");
        EXPECT_TRUE(scene.run(taskBuilders).empty()) << "one is enough until it stands";
        ASSERT_EQ(scene.world.unit(1)->orders.back().buildType->name, first[0].typeText());
    }
}

TEST(AiBuilders, KeepTheCommanderFromOreUnderTheEnemysGuns) {
    for (const AiLevel level : {AiLevel::Normal, AiLevel::RetailMedium}) {
        Scene scene("alderbrook", level);
        scene.run(noteHomes);
        std::vector<Point> towers;
        for (const sim::Cell ore : scene.brain.survey->oreCells)
            if (const Point at = centreOf(ore) + Point{48, 48};
                std::ranges::none_of(towers, [&](Point tower) { return distance(tower, at) < 100; }))
                scene.add("scrlit", towers.emplace_back(at), 1);
        for (int second = 0; second < 60; ++second)
            for (const net::Command& command : scene.run(taskBuilders))
                EXPECT_NE(command.typeText(), "tarmex") << command.x << ", " << command.z;
    }
}

TEST(AiYards, AreClearedOfIdleUnitsOnce) {
    Scene scene("plainfield", AiLevel::Normal);
    scene.add("tarfac", {656, 176});
    const UnitId tank = scene.add("tartnk", {656, 176});
    const Commands given = scene.run(clearYards);
    ASSERT_EQ(given.size(), 1U);
    EXPECT_EQ(given[0].flags, net::queueFront);
    EXPECT_GT(given[0].z, 176 + 48 + 16) << "the door is in the south";
    scene.run([&](Turn& turn) { turn.stop(tank); });
    EXPECT_TRUE(scene.run(clearYards).empty());
}

// The first one cannot get out, and the second cannot be made before it has.
TEST(AiYards, AreOpenedWhenAWreckShutsThem) {
    Scene scene("plainfield", AiLevel::Normal);
    const UnitId factory = scene.add("tarfac", {656, 176}), victim = scene.add("tareng", {656, 256});
    scene.add("tareng", {656, 400});
    scene.world.unit(victim)->health = {};
    scene.world.unit(victim)->death.deathCause = sim::death_cause::killed;
    scene.wait(150);
    scene.run([&](Turn& turn) {
        for (int ordered = 0; ordered < 2; ++ordered) turn.train(factory, "tarhov");
    });
    for (int again = 0; again < 10; ++again) {
        scene.earn(20, 900);
        scene.wait(450);
        scene.run(clearYards);
    }
    EXPECT_EQ(scene.match.countOf(0, "hov"), 2);
}

TEST(AiDefence, SendsThreeAgainstAnIntruderAndCallsThemBack) {
    Scene scene("broadlevels", AiLevel::Defensive);
    scene.add("tarsol", {1200, 1200});
    for (float x : {1300, 1350, 1400, 1450}) scene.add("tartnk", {x, 1200});
    scene.add("screng", {1200, 2000}, 1);
    EXPECT_TRUE(scene.run(taskDefend).empty()) << "it is 800 from the base";
    const UnitId intruder = scene.add("screng", {1200, 1960}, 1);
    EXPECT_EQ(countOf(scene.run(taskDefend), Cmd::Attack), 3);
    EXPECT_TRUE(scene.run(taskDefend).empty());
    scene.world.unit(intruder)->health = {};
    scene.wait(1);
    EXPECT_EQ(countOf(scene.run(taskDefend), Cmd::Move), 3);
}

TEST(AiDefence, BringsACommanderHomeToHisTowerWhoHasBeenHit) {
    Scene scene("broadlevels", AiLevel::Normal);
    scene.run(noteHomes);
    const Point home = scene.at(1), tower = home + Point{0, 160};
    scene.add("tarlit", tower);
    scene.run([&](Turn& turn) { turn.move(1, home + Point{600, 160}); });
    scene.wait(600);
    ASSERT_GT(distance(scene.at(1), tower), 500);
    scene.run([&](Turn& turn) {
        turn.build(1, *scene.files.types.find("tarsol"), scene.at(1) + Point{96, 0});
    });
    const auto alarmed = [](Turn& turn) {
        watchCommander(turn);
        taskRetreat(turn);
    };
    EXPECT_TRUE(scene.run(alarmed).empty());
    const UnitId raider = scene.add("scrcmd", scene.at(1) + Point{200, 0}, 1);
    scene.world.unit(raider)->standing.fireOrder = sim::fire_order::holds;
    scene.world.unit(1)->health = sim::Fixed::fromInt(2000);
    for (int second = 0; second < 30; ++second) {
        scene.run(alarmed);
        scene.wait(30);
    }
    EXPECT_LT(distance(scene.at(1), tower), 300) << "as far as it shoots";
    EXPECT_TRUE(hasBuildOrder(*scene.world.unit(1))) << "he goes on with it when they are gone";
}

TEST(AiDefence, KeepsACommanderOutOfReachOfDGuns) {
    for (const auto& [level, avoids] : {std::pair{AiLevel::Normal, true}, {AiLevel::Easy, false}}) {
        Scene scene("broadlevels", level);
        const UnitId duellist = scene.add("scrcmd", scene.at(1) + Point{300, 0}, 1);
        scene.world.unit(duellist)->standing.fireOrder = sim::fire_order::holds;
        for (int second = 0; second < 20; ++second) {
            scene.run([](Turn& turn) {
                watchCommander(turn);
                if (turn.temper.wary) taskRetreat(turn);
            });
            const Point chased = scene.at(1);
            applyCommand(scene.world, scene.files.types,
                         {.type = Cmd::Move, .player = 1, .unit = duellist, .x = chased.x, .z = chased.z});
            scene.wait(30);
        }
        EXPECT_EQ(distance(scene.at(1), scene.at(duellist)) > 230, avoids);
    }
}

// He would be for ever on his way to a site there and back.
TEST(AiDefence, LetsACommanderWorkElsewhereWhileADuellistStandsInHisBase) {
    Scene scene("plainfield", AiLevel::Normal);
    scene.run(noteHomes);
    const UnitId duellist = scene.add("scrcmd", scene.at(1) + Point{40, 0}, 1);
    scene.world.unit(duellist)->standing.fireOrder = sim::fire_order::holds;
    for (int second = 0; second < 180; ++second) {
        scene.run([](Turn& turn) {
            taskRetreat(turn);
            taskBuilders(turn);
        });
        scene.wait(30);
    }
    EXPECT_GT(scene.match.countOf(0, ""), 5);
}

// One who takes over a seat finds the enemy's commander in his base, and must not think that he lives there.
TEST(AiDefence, KnowsWhoseGroundItIsAlsoWhenItBeginsLate) {
    Scene scene("alderbrook", AiLevel::Normal);
    const Point home = scene.at(1), place = home + Point{100, 200};
    scene.add("tarsol", home + Point{0, 200});
    scene.add("scrsol", scene.at(2) + Point{0, 200}, 1);
    applyCommand(scene.world, scene.files.types,
                 {.type = Cmd::Move, .player = 1, .unit = 2, .x = place.x, .z = place.z, .order = {}});
    scene.wait(2400);
    ASSERT_LT(distance(scene.at(2), place), 100);
    scene.add("tartnk", home + Point{200, 300});
    const Commands given = scene.run([](Turn& turn) {
        noteHomes(turn);
        taskDefend(turn);
    });
    EXPECT_EQ(countOf(given, Cmd::Attack), 1);
}

// Three cheap buildings round a commander would otherwise keep him from ever beginning.
TEST(AiDefence, DoesNotLeaveItsOwnHalfToWhoeverBuildsThere) {
    Scene scene("broadlevels", AiLevel::Normal);
    scene.run(noteHomes);
    for (const Point offset : {Point{160, 0}, {-80, 140}, {-80, -140}})
        scene.add("scrrad", scene.at(1) + offset, 1);
    EXPECT_EQ(countOf(scene.run(taskBuilders), Cmd::Build), 1);
}

TEST(AiDefence, CallsBackWhoIdlesWhereANeighbourHasBuiltSince) {
    Scene scene("alderbrook", AiLevel::Passive);
    scene.run(noteHomes);
    const Point home = scene.at(1), other = scene.at(2);
    scene.add("tarsol", home + Point{0, 100});
    const UnitId gun = scene.add("tarart", toward(home, other, 500));
    EXPECT_TRUE(scene.run(taskDefend).empty());
    scene.add("scrmex", toward(other, home, 650), 1);
    EXPECT_EQ(countOf(scene.run(taskDefend), Cmd::Move), 1);
    scene.wait(900);
    EXPECT_GT(distance(scene.at(gun), toward(other, home, 650)), 620) << "as far as it shoots";
}

TEST(AiDefence, StopsWhoseWayLeadsPastOthers) {
    Scene scene("alderbrook", AiLevel::Passive);
    scene.run(noteHomes);
    const Point home = scene.at(1), other = scene.at(2);
    scene.add("tarsol", home + Point{0, 200});
    const UnitId stray = scene.add("tartnk", home + Point{100, 0}),
                 neighbour = scene.add("tartnk", home + Point{100, 60}),
                 builder = scene.add("tareng", home + Point{100, 120});
    scene.run([&](Turn& turn) {
        turn.move(stray, other);
        turn.move(stray, home, Queue::Append);
        turn.patrol(builder, other);
        turn.move(neighbour, home + Point{300, 60});
    });
    const Commands given = scene.run(taskDefend);
    EXPECT_EQ(countOf(given, Cmd::Stop), 2);
    EXPECT_TRUE(scene.world.unit(stray)->orders.empty());
    EXPECT_TRUE(scene.world.unit(builder)->orders.empty());
    EXPECT_FALSE(scene.world.unit(neighbour)->orders.empty());
}

TEST(AiDefence, FiresFirstOnlyWhileSomebodyAttacks) {
    Scene scene("alderbrook", AiLevel::AbsurdlyDefensive);
    scene.run(noteHomes);
    const Point home = scene.at(1), border = toward(home, scene.at(2), distance(home, scene.at(2)) / 2);
    const std::array<UnitId, 3> guns{scene.add("tarart", home + Point{0, 96}),
                                     scene.add("tarhvy", toward(border, home, 200)),
                                     scene.add("tarlit", home + Point{96, 0})};
    const auto ordersAfter = [&](Tick ticks) {
        scene.wait(ticks);
        scene.run(taskPeace);
        std::array<std::uint8_t, 3> orders{};
        std::ranges::transform(guns, orders.begin(),
                               [&](UnitId gun) { return scene.world.unit(gun)->standing.fireOrder; });
        return orders;
    };
    using namespace sim::fire_order;
    const std::array peace{returns, returns, atWill}, war{atWill, atWill, atWill};
    EXPECT_EQ(ordersAfter(1), peace) << "only the last one cannot reach a neighbour";
    const UnitId raider = scene.add("scrtnk", home + Point{0, 500}, 1);
    EXPECT_EQ(ordersAfter(1), war);
    scene.world.unit(raider)->health = {};
    EXPECT_EQ(ordersAfter(60), war) << "the next one may be on his way";
    EXPECT_EQ(ordersAfter(5400), peace);
}

// His units hold their posts, where the order to return fire alone never lets them.
TEST(AiDefence, FiresBackInPeaceAlsoFarFromTheBase) {
    Scene scene("broadlevels", AiLevel::Defensive);
    scene.world.roster.players[0].defensive = true;
    scene.run(noteHomes);
    scene.add("tarsol", scene.at(1) + Point{0, 100});
    scene.add("tartnk", {2000, 2000});
    const UnitId attacker = scene.add("scrtnk", {2150, 2000}, 1);
    const sim::Fixed unhurt = scene.world.unit(attacker)->health;
    for (int second = 0; second < 10; ++second) {
        scene.run(taskPeace);
        scene.wait(30);
    }
    EXPECT_EQ(scene.brain.army.atWarUntil, 0U);
    EXPECT_LT(scene.world.unit(attacker)->health, unhurt);
}

TEST(AiDefence, BringsACommanderUnderFireHomeAlsoWhereNoRoomIsLeft) {
    Scene scene("plainfield", AiLevel::Defensive);
    scene.run(noteHomes);
    const Point home = scene.at(1), front = toward(home, scene.at(2), 400);
    scene.add("tarsol", home + Point{0, 100});
    scene.run([&](Turn& turn) { turn.move(1, front); });
    scene.wait(900);
    for (std::int32_t z = 0; z < scene.world.terrain.mapHeight; z += 5)
        for (std::int32_t x = 0; x < scene.world.terrain.mapWidth; x += 5)
            blockCells(scene.world, {x, z, 1, 1}, true);
    scene.run(watchCommander);
    scene.brain.commander.alarmUntil = scene.world.clock.tick + 1200;
    for (int second = 0; second < 40; ++second) {
        scene.run(taskRetreat);
        scene.wait(30);
    }
    EXPECT_LT(distance(scene.at(1), home), 200);
}

TEST(AiStrikes, BeginWithSixAndKeepTheirTargetsOnTheMarch) {
    Scene scene("broadlevels", AiLevel::Normal);
    const auto strike = [&](Turn& turn) { taskStrike(turn, scene.brain.squads.land); };
    for (float x : {1200, 1240, 1280, 1320, 1160}) scene.add("tartnk", {x, 1200});
    const UnitId near = scene.add("scrsol", {1200, 2400}, 1);
    scene.add("scrftr", {1200, 1800}, 1);
    scene.world.roster.units.back().flightState = sim::flight_state::airborne;
    EXPECT_EQ(countOf(scene.run(strike), Cmd::Attack), 0);
    scene.add("tartnk", {1240, 1240});
    const Commands launch = scene.run(strike);
    EXPECT_EQ(std::ranges::count(launch, near, &net::Command::param), 6);
    scene.wait(60);
    scene.world.unit(near + 1)->health = {};
    scene.wait(1);
    EXPECT_TRUE(scene.run(strike).empty()) << "the legs of a route hide no target";
    scene.world.unit(near)->health = {};
    scene.wait(1);
    EXPECT_EQ(countOf(scene.run([&](Turn& turn) { retarget(turn, scene.brain.squads.land); }), Cmd::Attack),
              6);
}

// Its flak reaches farther inland than its guns.
TEST(AiStrikes, LeadAShipOnlyToWhatTheRightWeaponReaches) {
    Scene scene("pearlbanks", AiLevel::Normal);
    const UnitId ship = scene.add("tarshp", {600, 1016}), ashore = scene.add("scrsol", {800, 1016}, 1),
                 inland = scene.add("scrsol", {940, 1016}, 1), plane = scene.add("scrftr", {940, 1016}, 1);
    scene.world.unit(plane)->flightState = sim::flight_state::airborne;
    scene.run([&](Turn& turn) {
        const auto fights = [&](UnitId enemy) {
            return canFight(turn, *scene.world.unit(ship), *scene.world.unit(enemy));
        };
        EXPECT_TRUE(fights(ashore));
        EXPECT_FALSE(fights(inland));
        EXPECT_TRUE(fights(plane));
    });
}

TEST(AiAir, RaidsTheEdgeOfTheMapWithFive) {
    Scene scene("broadlevels", AiLevel::Normal);
    for (float x : {1200, 1240, 1280, 1320}) scene.add("tarftr", {x, 1200});
    for (const net::Command& command : scene.run(taskAir))
        EXPECT_LE(axisDistance({command.x, command.z}, *scene.brain.base.centre), 384);
    scene.add("tarbmr", {1400, 1200});
    const Commands raid = scene.run(taskAir);
    ASSERT_EQ(countOf(raid, Cmd::Patrol), 5);
    EXPECT_EQ(axisDistance({raid[0].x, raid[0].z}, {3071.5f, 3071.5f}), 3071.5f);
}

TEST(AiDetours, LeadAStuckTankRoundTheWaterUndisturbed) {
    Scene scene("sevenweirs", AiLevel::Normal);
    // From the islet in the north to the one in the middle, the way leads back over the home island.
    const Point goal{1790, 1750};
    const UnitId tank = scene.add("tartnk", {2100, 680});
    scene.run([&](Turn& turn) { turn.move(tank, goal); });
    scene.world.unit(tank)->paralysisTicks = 600;
    EXPECT_TRUE(scene.run(taskDetours).empty());
    scene.wait(600);
    const Commands route = scene.run(taskDetours);
    ASSERT_GE(route.size(), 2U);
    EXPECT_EQ((Point{route.back().x, route.back().z}), goal);
    scene.wait(60);
    scene.brain.army.marchTick.clear();  // or that alone would protect it
    EXPECT_TRUE(scene
                    .run([&](Turn& turn) {
                        taskDetours(turn);
                        taskStrike(turn, scene.brain.squads.land);
                        taskFollow(turn, scene.brain.squads.land);
                    })
                    .empty());
    scene.wait(4000);
    EXPECT_LT(distance(scene.at(tank), goal), 48);
}

}  // namespace
}  // namespace vh::ai
