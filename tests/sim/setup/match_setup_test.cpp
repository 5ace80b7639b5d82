/*
 * Tests how a match is put together from a configuration, a type registry and a data set: the
 * map's rules, start places, stores and first units. The Demo fixture fills the registry from the
 * demo's data before setupMatch is called, as a match cannot find its commanders otherwise.
 * Smaller tests write their own map files or call the helpers for start places directly. Much of
 * it concerns agreement, since the same configuration must give the same world wherever it is set
 * up.
 */
#include "sim/setup/match_setup.h"

#include "data/archives/installation.h"
#include "data/archives/sides.h"
#include "data/generator/map_id.h"
#include "data/maps/tnt.h"
#include "data/text/tdf.h"
#include "sim/orders/entry.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/setup/registry_setup.h"
#include "sim/setup/start_forces.h"
#include "sim/types/type_registry.h"
#include "sim/units/units.h"
#include "sim/world/world.h"
#include "tests/sim/types/type_data.h"
#include "tests/support/data_set.h"
#include "tests/support/fault.h"
#include "tests/support/flat_world.h"
#include "tests/support/temp_folder.h"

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
        // Points into this very object, so a Demo must stay where it was made.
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
    // Compared once before the first tick and once after 60, which tells a difference made by
    // setup from one that arises in play. The other seed shows that the hash notices a difference
    // at all.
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
    demo.config.unitCap = 2000;  // more than there is room for
    demo.config.startMetal = 1500;
    World world;
    const std::vector<MapPoint> homes = setupMatch(world, demo.registry, demo.config);
    ASSERT_EQ(homes.size(), 2U);

    const Roster& roster = world.roster;
    // With a cap that cannot be reached, the room around each home sets the limit, and yet both
    // seats must end with the same number.
    EXPECT_EQ(roster.players[0].stats.unitCount, roster.players[1].stats.unitCount);
    EXPECT_GT(roster.players[0].stats.unitCount, 500);
    EXPECT_EQ(roster.players[1].economy.metal, 1500);
    std::map<std::size_t, std::int32_t> taken;
    for (const Unit& unit : roster.units) {
        const NavGrid& grid = navFor(world.terrain, unit.type);
        eachCell(footprintOf(*unit.type, unit.x, unit.z), grid.width, grid.height, [&](std::size_t cell) {
            // Flyers may stand above ground they could not walk on, but they are not excused from
            // the next check.
            EXPECT_TRUE(unit.type->canFly || grid.passable(cell))
                << unit.type->name << " stands where it cannot";
            // emplace does not replace an entry, so its second is false as soon as another unit
            // has claimed the cell.
            EXPECT_TRUE(taken.emplace(cell, unit.id).second) << unit.type->name << " stands on another";
        });
    }
}

TEST(MatchSetup, UnitsKnowTheMapThatTheRoomShows) {
    Demo demo;
    demo.config.mapName = "maps/sevenweirs.tnt";
    demo.config.mapExplored = true;
    World world;
    const MapPoint home = setupMatch(world, demo.registry, demo.config)[0];
    const std::int32_t tank =
        units::spawn(world, demo.registry.find("tartnk"), home.first, home.second + 100, {}, 0, true);
    for (int tick = 0; tick < 90; ++tick) world.tick();
    // Deep water. Who does not know that looks for a way round half the map.
    orders::order(world, tank, 500, 1500, false);
    for (int tick = 0; tick < 1000; ++tick) world.tick();
    // The goal cannot be reached, but the order must still come to an end within the 1000 ticks.
    EXPECT_TRUE(world.unit(tank)->orders.empty());
}

TEST(MatchSetup, SaysWhyAMatchCannotBe) {
    // One file does not exist and the other is not a terrain file. Either way the message has to
    // name the map, so that a player knows which one is meant.
    for (const std::string map : {"maps/nowhere.tnt", "maps/alderbrook.ota"}) {
        Demo demo;
        demo.config.mapName = map;
        World world;
        const std::string fault = test::faultOf([&] { setupMatch(world, demo.registry, demo.config); });
        EXPECT_NE(fault.find(map), std::string::npos) << fault;
    }
    const Demo demo;
    World world;
    // The map and the sides are fine here, so the first thing missing is a unit type for the
    // commander of an active seat.
    const TypeRegistry noTypes;
    EXPECT_EQ(test::faultOf([&] { setupMatch(world, noTypes, demo.config); }), "side TARN has no commander");
}

// Map makers write what they like.
TEST(MatchSetup, TakesTheRulesOfAMapWithinReason) {
    tnt::Map map;
    map.width = map.height = 32;
    // A tile covers 2 by 2 cells, so 32 cells make 16 tiles.
    map.tilesWide = map.tilesHigh = 16;
    map.heights.assign(32 * 32, 50);
    map.featureAt.assign(32 * 32, tnt::noFeature);
    map.tileMap.assign(16 * 16, 0);
    const hpi::Vfs data = test::dataSet({{"maps/m.tnt", map.save()}, {"maps/m.ota", R"([GlobalHeader] {
        minwindspeed=3000; maxwindspeed=-5; gravity=1e300; waterdamage=7; tidalstrength=20;
        [Schema 0] { Type=Network 1; surfacemetal=300; } })"}});
    MatchConfig config;
    config.dataSet = &data;
    config.mapName = "maps/m.tnt";
    config.slots.resize(1);
    World world;
    // The empty registry does no harm, because the only slot is inactive and needs no commander.
    setupMatch(world, TypeRegistry(), config);
    // The negative wind is raised to 0, and as the maximum is then below the minimum, the two
    // change places.
    EXPECT_EQ(world.weather.wind.minSpeed, 0);
    EXPECT_EQ(world.weather.wind.maxSpeed, 3000);
    // A gravity of 1e300 would fit no integer; it is limited before it is converted.
    EXPECT_EQ(world.rules.gravityPerTick, 8155);
    EXPECT_EQ(world.rules.waterDamage, 0) << "nothing says that the water does any";
    EXPECT_EQ(world.rules.tidalStrength, 20);
    // The 300 of the schema is cut to 255.
    EXPECT_EQ(world.economy.defaultMetal, 255);
}

TEST(StartForces, CommandersWhoShareAPlaceStandSideBySide) {
    hpi::mountRetailRoot(test::demoInstallation(), {}, {});  // tells the sides' commanders
    struct Case {
        int size;
        std::vector<MapPoint> homes;
    };
    // The first commander keeps the place itself and the others form a row at a smaller z, 48
    // apart. For a footprint of 2 that is its 32 and one free cell of 16; for 3 the footprints
    // touch. An odd footprint has its centre in the middle of a cell, so 360 is 22.5 * 16, while
    // 352 is 22 * 16.
    for (const Case& c : {Case{2, {{400, 400}, {352, 352}, {400, 352}, {448, 352}}},
                          Case{3, {{400, 400}, {360, 360}, {408, 360}, {456, 360}}}}) {
        const std::string size = std::to_string(c.size);
        TypeRegistry registry;
        test::TypeData()
            .unit(sides::commander(0), "maxvelocity=1; footprintx=" + size + "; footprintz=" + size + ";")
            .load(registry);
        test::FlatWorld flat(4);
        // The classes are built from the loaded types, so this has to follow load.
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
    // Fixed hands out the places in order to the active slots alone, so slots 1 and 3 get 0 and 1.
    // BySlot gives each its own number, and an inactive slot gets -1 in both modes.
    EXPECT_EQ(startSpotsFor(slots, 4, StartMode::Fixed), (std::vector<int>{-1, 0, -1, 1}));
    EXPECT_EQ(startSpotsFor(slots, 4, StartMode::BySlot), (std::vector<int>{-1, 1, -1, 3}));
}

TEST(StartSpots, ComeFromTheSchemaForSoManyPlayers) {
    const auto read = [](std::string_view text) {
        const hpi::Vfs data = test::dataSet({{"maps/m.ota", text}});
        return parseStartPositions(data, "maps/m.tnt", 2, -1);
    };
    // The text ends with one brace more than it opens, which closes the header that the caller
    // puts in front.
    constexpr std::string_view schema = R"(
        [Schema 0] { Type=Network 1; [specials] {
            [special0] { specialwhat=StartPos2; XPos=300; ZPos=400; }
            [special1] { specialwhat=StartPos1; XPos=100; ZPos=200; }
            [special2] { specialwhat=StartPos99999999999; XPos=5; ZPos=5; }
        } } })";
    // Places are sorted by their number and not by their position in the file, and a number too
    // long for 32 bits goes last. The highest count in numplayers sets how many are kept: "1-2"
    // gives two, "2, 8" leaves all three, and an empty one sets no limit.
    const std::vector<MapPoint> all{{100, 200}, {300, 400}, {5, 5}}, two{{100, 200}, {300, 400}};
    for (const auto& [players, spots] : std::vector<std::pair<std::string, std::vector<MapPoint>>>{
             {"", all}, {"2", two}, {"1-2", two}, {"2, 8", all}})
        EXPECT_EQ(read("[GlobalHeader] { numplayers=" + players + ";" + std::string(schema)), spots)
            << players;
    // A header that is never closed gives no places instead of a fault.
    EXPECT_TRUE(read("[GlobalHeader] {").empty());
}

TEST(MatchSetup, AGeneratedMapBringsTheRulesOfItsWorldAndItsStarts) {
    Demo demo;
    // The name itself carries the options of the generator, so no map file is needed.
    demo.config.mapName = mapgen::encodeMapId({.world = mapgen::worlds::lava, .water = 100});
    World lava, sea;
    std::vector<MapPoint> spots;
    setupMatch(lava, demo.registry, demo.config, &spots);
    // Written as cells times 16. These places are what the generator yields for exactly these
    // options and seed, so a change to its layout shows up here.
    EXPECT_EQ(spots, (std::vector<MapPoint>{{213 * 16, 163 * 16}, {43 * 16, 93 * 16}}));
    EXPECT_TRUE(lava.rules.lavaWorld);
    EXPECT_EQ(lava.economy.defaultMetal, 50);

    demo.config.mapName = mapgen::encodeMapId({.world = mapgen::worlds::water});
    setupMatch(sea, demo.registry, demo.config);
    EXPECT_EQ(sea.rules.tidalStrength, 26);
    EXPECT_EQ(sea.weather.wind.maxSpeed, 4000);
}

TEST(MatchSetup, AGeneratedMapIgnoresTheFeaturesOfAPlayersOwnMaps) {
    Demo demo;
    demo.config.mapName = mapgen::encodeMapId({});
    World others, his;
    setupMatch(others, demo.registry, demo.config);

    // A reference into the first world, which therefore has to outlive the second setup.
    const FeatType& shared = others.terrain.featTypes.at(0);
    const test::TempFolder maps;
    maps.write("features/zzz.tdf", "[" + shared.name + "] { damage=12345; }");
    // Added only after the first setup, so the two worlds differ in nothing but this layer. The
    // file redefines a feature that the generated map uses; if it were read, the damage would be
    // 12345.
    demo.data.addLayer(hpi::MountSet(maps.path, {.includeLoose = true}), "", true);
    setupMatch(his, demo.registry, demo.config);
    EXPECT_EQ(his.terrain.featTypes.at(0).damage, shared.damage);
}

TEST(MatchSetup, TakesTheLargestGeneratedMap) {
    Demo demo;
    // Size and amounts are raised together. Setup must get through without a fault and still find
    // a home for both seats.
    demo.config.mapName =
        mapgen::encodeMapId({.width = 2048, .height = 2048, .trees = 255, .rocks = 255, .metal = 255});
    World world;
    EXPECT_EQ(setupMatch(world, demo.registry, demo.config).size(), 2U);
}

}  // namespace
}  // namespace vh::sim
