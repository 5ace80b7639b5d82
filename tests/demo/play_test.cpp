#include "data/archives/installation.h"
#include "data/archives/play_data.h"
#include "demo/content/missions.h"
#include "demo/content/units.h"
#include "sim/planes/placement.h"
#include "sim/planes/terrain.h"
#include "sim/types/type_registry.h"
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
    EXPECT_EQ(types.types().size(), demo::sides.size() * demo::units().size());
    EXPECT_EQ(types.problems(), std::vector<std::string>());
}

// Files that the patch corrects, and one that stands twice in the base archive.
TEST(Demo, TheMissionsBuildingsStandOnGroundThatSuitsThem) {
    const test::DemoMatch match("plainfield");
    for (const demo::Mission& mission : demo::missions()) {
        const demo::MapFile map = buildMap(mission.plan);
        sim::Terrain terrain;
        setTerrain(terrain, map.heights, map.width, map.height, map.seaLevel);
        for (const demo::MissionUnit& unit : mission.units) {
            const sim::UnitType* const type = match.types.find(unit.unit);
            EXPECT_TRUE(!isStructure(*type) || yardTerrainFits(terrain, type, static_cast<float>(16 * unit.x),
                                                               static_cast<float>(16 * unit.z)))
                << mission.plan.file << ": " << unit.unit << " at " << unit.x << ", " << unit.z;
        }
    }
}

TEST(Demo, ThePatchAndTheFirstOfTwoCount) {
    const hpi::Vfs data = hpi::mountRetailRoot(demoInstallation(), {}, {});
    for (const char* path : {"units/tarsct.fbi", "sounds/thump.wav", "gamedata/meteor.tdf"}) {
        const Bytes bytes = data.read(path);
        EXPECT_EQ(std::string(bytes.begin(), bytes.end()).find("first edition"), std::string::npos) << path;
    }
    EXPECT_EQ(data.archiveNameOf("units/tarsct.fbi"), "dod31.gp3");
    EXPECT_EQ(data.archiveNameOf("UNITS\\TARTID.FBI"), "sidings.ufo");
}

}  // namespace
}  // namespace vh::test
