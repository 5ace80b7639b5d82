#include "sim/setup/match_setup.h"

#include "data/archives/installation.h"
#include "data/archives/sides.h"
#include "data/text/tdf.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/setup/registry_setup.h"
#include "sim/setup/start_forces.h"
#include "sim/types/type_registry.h"
#include "sim/world/world.h"
#include "tests/sim/types/type_data.h"
#include "tests/support/data_set.h"
#include "tests/support/fault.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>
#include <map>

namespace vh::sim {
namespace {

// The demo's data, and a match of two on its first map.
struct Demo {
    hpi::Vfs data = hpi::mountRetailRoot(test::demoInstallation(), {}, {});
    TypeRegistry registry;
    MatchConfig config;

    Demo() {
        setupRegistry(registry, data);
        config.dataSet = &data;
        config.mapName = "maps/alderbrook.tnt";
        for (const int seat : {0, 1}) {
            MatchSlot slot;
            slot.active = true;
            slot.side = slot.team = seat;
            config.slots.push_back(slot);
        }
        config.seed = 7;
    }
};

TEST(MatchSetup, EveryPeerMakesTheSameWorld) {
    Demo demo;
    demo.config.startingArmy = true;
    demo.config.unitCap = 100;
    World here, there, other;
    const std::vector<MapPoint> homes = setupMatch(here, demo.registry, demo.config);
    EXPECT_EQ(setupMatch(there, demo.registry, demo.config), homes);
    demo.config.seed = 8;
    setupMatch(other, demo.registry, demo.config);
    EXPECT_EQ(here.stateHash(), there.stateHash());
    EXPECT_NE(here.stateHash(), other.stateHash());
    for (int tick = 0; tick < 60; ++tick) {
        here.tick();
        there.tick();
    }
    EXPECT_EQ(here.stateHash(), there.stateHash());
}

TEST(MatchSetup, GivesEachSeatItsPlaceItsStoresAndAnEqualArmy) {
    Demo demo;
    demo.config.startingArmy = demo.config.startingArmyAtOnce = true;
    demo.config.unitCap = 200;
    demo.config.startMetal = 1500;
    World world;
    const std::vector<MapPoint> homes = setupMatch(world, demo.registry, demo.config);
    ASSERT_EQ(homes.size(), 2U);

    const Roster& roster = world.roster;
    EXPECT_EQ(roster.players[0].stats.unitCount, roster.players[1].stats.unitCount);
    EXPECT_GT(roster.players[0].stats.unitCount, 100);
    EXPECT_LE(roster.players[0].stats.unitCount, 200);
    EXPECT_EQ(roster.players[1].economy.metal, 1500);
    std::map<std::size_t, std::int32_t> taken;
    for (const Unit& unit : roster.units) {
        if (unit.type->canFly) continue;  // will not stay on the ground for long
        const NavGrid& grid = navFor(world.terrain, unit.type);
        eachCell(footprintOf(*unit.type, unit.x, unit.z), grid.width, grid.height, [&](std::size_t cell) {
            EXPECT_TRUE(grid.passable(cell)) << unit.type->name << " stands where it cannot";
            EXPECT_TRUE(taken.emplace(cell, unit.id).second) << unit.type->name << " stands on another";
        });
    }
}

TEST(MatchSetup, SaysWhyAMatchCannotBe) {
    struct Case {
        std::string map;
        PathfindingMode mode;
        std::string_view said;
    };
    for (const Case& c : {Case{"maps/alderbrook.tnt", PathfindingMode::Rirozo, "group pathfinding"},
                          Case{"maps/nowhere.tnt", PathfindingMode::Retail, "maps/nowhere.tnt"},
                          Case{"maps/alderbrook.ota", PathfindingMode::Retail, "maps/alderbrook.ota"}}) {
        Demo demo;
        demo.config.mapName = c.map;
        demo.config.pathfinding = c.mode;
        World world;
        const std::string fault = test::faultOf([&] { setupMatch(world, demo.registry, demo.config); });
        EXPECT_NE(fault.find(c.said), std::string::npos) << fault;
    }
}

TEST(StartForces, CommandersWhoShareAPlaceStandSideBySide) {
    hpi::mountRetailRoot(test::demoInstallation(), {}, {});  // tells the sides' commanders
    struct Case {
        int size;
        std::vector<MapPoint> homes;
    };
    for (const Case& c : {Case{2, {{400, 400}, {352, 352}, {400, 352}, {448, 352}}},
                          Case{3, {{400, 400}, {360, 360}, {408, 360}, {456, 360}}}}) {
        const std::string size = std::to_string(c.size);
        TypeRegistry registry;
        test::TypeData()
            .unit(sides::commander(0), "maxvelocity=1; footprintx=" + size + "; footprintz=" + size + ";")
            .load(registry);
        test::FlatWorld flat(4);
        buildNavClasses(flat.world.terrain, registry.types());
        MatchConfig config;
        config.slots.resize(4);
        for (MatchSlot& slot : config.slots) slot.active = true;
        EXPECT_EQ(
            placeStartForces(flat.world, registry, config, std::vector<MapPoint>(4, {400, 400}), nullptr),
            c.homes);
    }
}

TEST(StartSpots, FollowTheModeOfTheRoom) {
    std::vector<MatchSlot> slots(4);
    slots[1].active = slots[3].active = true;
    EXPECT_EQ(startSpotsFor(slots, 4, StartMode::Fixed), (std::vector<int>{-1, 0, -1, 1}));
    EXPECT_EQ(startSpotsFor(slots, 4, StartMode::BySlot), (std::vector<int>{-1, 1, -1, 3}));
}

TEST(StartSpots, ComeFromTheSchemaForSoManyPlayers) {
    const auto read = [](std::string_view text, int players) {
        const hpi::Vfs data = test::dataSet({{"maps/m.ota", text}});
        return parseStartPositions(data, "maps/m.tnt", players, -1);
    };
    constexpr std::string_view text = R"([GlobalHeader] { SCHEMACOUNT=1;
        [Schema 0] { Type=Network 1; [specials] {
            [special0] { specialwhat=StartPos2; XPos=300; ZPos=400; }
            [special1] { specialwhat=StartPos1; XPos=100; ZPos=200; }
            [special2] { specialwhat=StartPos99999999999; XPos=5; ZPos=5; }
        } } })";
    const std::vector<MapPoint> spots = read(text, 2);
    ASSERT_GE(spots.size(), 2U);
    EXPECT_EQ(spots[0], (MapPoint{100, 200}));
    EXPECT_EQ(spots[1], (MapPoint{300, 400}));
    EXPECT_TRUE(read("[GlobalHeader] {", 2).empty());
}

}  // namespace
}  // namespace vh::sim
