/*
 * Mounts the demo's installation, loads its unit types and plays a match on it, to show that the
 * engine accepts it as a game. The tests of archives and types mount the data themselves, while
 * those of missions and the toll gate take data, types and world from a DemoMatch. The toll gate
 * test needs its order: the world is reset, the match set up, and only then are units spawned and
 * ticks run.
 */
#include "data/archives/installation.h"
#include "data/archives/play_data.h"
#include "demo/content/missions.h"
#include "demo/content/units.h"
#include "sim/planes/placement.h"
#include "sim/planes/terrain.h"
#include "sim/setup/match_setup.h"
#include "sim/tick/consistency.h"
#include "sim/types/type_registry.h"
#include "sim/units/units.h"
#include "sim/world/scenario_state.h"
#include "tests/support/data_set.h"
#include "tests/support/demo_match.h"

#include <gtest/gtest.h>

namespace vh::test {
namespace {

TEST(Demo, IsAGameThatCanBePlayed) {
    std::string reason;
    EXPECT_TRUE(hpi::validInstall(demoInstallation(), &reason)) << reason;
    const hpi::Vfs data = hpi::mountRetailRoot(demoInstallation(), {}, {});
    EXPECT_FALSE(hpi::listMaps(data).empty());

    sim::TypeRegistry types;
    types.loadMoveInfo(data, "gamedata/moveinfo.tdf");
    types.loadDir(data, "units");
    types.loadBuildTree(data, "canbuild");
    // Each unit exists once for each side: 2 sides and 30 units would make 60 types.
    EXPECT_EQ(types.types().size(), demo::sides.size() * demo::units().size());
    // Compared with an empty list instead of asking for its size, so that a failure prints the
    // problems themselves.
    EXPECT_EQ(types.problems(), std::vector<std::string>());
}

// Files that the patch corrects, and one that stands twice in the base archive.
TEST(Demo, TheMissionsBuildingsStandOnGroundThatSuitsThem) {
    // Lends only its unit types. The ground comes from each mission's own map, whatever map the
    // match is on.
    const test::DemoMatch match("plainfield");
    for (const demo::Mission& mission : demo::missions()) {
        const demo::MapFile map = buildMap(mission.plan);
        sim::Terrain terrain;
        setTerrain(terrain, map.heights, map.width, map.height, map.seaLevel);
        for (const demo::MissionUnit& unit : mission.units) {
            const sim::UnitType* const type = match.types.find(unit.unit);
            // Units that can move pass at once. Buildings are placed in cells, and the terrain
            // check wants world units, 16 to a cell: column 10 becomes 160.
            EXPECT_TRUE(!isStructure(*type) || yardTerrainFits(terrain, type, static_cast<float>(16 * unit.x),
                                                               static_cast<float>(16 * unit.z)))
                << mission.plan.file << ": " << unit.unit << " at " << unit.x << ", " << unit.z;
        }
    }
}

TEST(Demo, TheTollGateIsHeldOnlyByWhatCanMove) {
    test::DemoMatch match("tollgate");
    sim::MatchConfig config;
    config.dataSet = &match.data;
    config.mapName = "maps/tollgate.tnt";
    config.slots = {{.active = true, .side = 0, .team = 0}, {.active = true, .side = 1, .team = 1}};
    config.mapScenario = true;
    match.world.resetForMatch();
    setupMatch(match.world, match.types, config);
    EXPECT_EQ(firstInconsistency(match.world), "") << "this map closes cells itself";
    // Puts six units of one type in a row for player 0, at x = 890, 938 and so on to 1130, and
    // plays 3000 ticks. The world is captured by reference, so a second call goes on where the
    // first one stopped.
    const auto outcomeWithSix = [&](const char* type, float z) {
        for (int i = 0; i < 6; ++i)
            sim::units::spawn(match.world, match.types.find(type), 890 + 48 * static_cast<float>(i), z, {}, 0,
                              true);
        for (int tick = 0; tick < 100 * 30; ++tick) match.world.tick();
        return sim::scenarioOutcome(match.world, 0);
    };
    // Has to be checked before the tanks arrive, since both calls share one world and a win
    // already reached would prove nothing about them.
    EXPECT_EQ(outcomeWithSix("tarwnd", 1100), 0);
    EXPECT_EQ(outcomeWithSix("tartnk", 900), sim::verdict::won);
}

TEST(Demo, ThePatchAndTheFirstOfTwoCount) {
    const hpi::Vfs data = hpi::mountRetailRoot(demoInstallation(), {}, {});
    for (const char* path : {"units/tarsct.fbi", "sounds/thump.wav", "gamedata/meteor.tdf"}) {
        const Bytes bytes = data.read(path);
        // The text marks the copy that must lose. Bytes go into a string so that the sound can be
        // searched like the text files.
        EXPECT_EQ(std::string(bytes.begin(), bytes.end()).find("first edition"), std::string::npos) << path;
    }
    EXPECT_EQ(data.archiveNameOf("units/tarsct.fbi"), "dod31.gp3");
    // Capitals and a backslash must lead to the same file as the plain spelling.
    EXPECT_EQ(data.archiveNameOf("UNITS\\TARTID.FBI"), "sidings.ufo");
}

}  // namespace
}  // namespace vh::test
