#include "sim/setup/registry_setup.h"

#include "data/archives/installation.h"
#include "data/archives/sides.h"
#include "sim/setup/findings.h"
#include "sim/types/type_registry.h"
#include "tests/sim/types/type_data.h"
#include "tests/support/data_set.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

// A map brings units of its own: its players would otherwise simulate another game than their server.
TEST(SetupRegistry, TakesTypesFromModsButNotFromMaps) {
    hpi::Vfs data = test::dataSet({{"units/tank.fbi", "[UNITINFO] { unitname=tank; maxdamage=50; }"}});
    data.packageOverlay = std::make_shared<const hpi::FileMap>(
        *test::dataSet({{"units/tank.fbi", "[UNITINFO] { unitname=tank; maxdamage=9999; }"},
                        {"units/extra.fbi", "[UNITINFO] { unitname=extra; }"}})
             .modOverlay);
    TypeRegistry registry;
    setupRegistry(registry, data);
    ASSERT_EQ(registry.types().size(), 1u);
    EXPECT_EQ(registry.find("tank")->maxDamage, 50);

    // Other mods for the next match: nothing of the last ones stays.
    setupRegistry(registry, test::dataSet({{"units/truck.fbi", "[UNITINFO] { unitname=truck; }"}}));
    EXPECT_EQ(registry.find("tank"), nullptr);
    EXPECT_EQ(registry.types().size(), 1u);
}

// Owners look for that line first, and a large installation has hundreds of others.
TEST(SetupRegistry, CountsWhatItFoundBeforeItListsTheFaults) {
    std::vector<std::string> names;
    for (int i = 0; i < 300; ++i) names.push_back("units/torn" + std::to_string(1000 + i) + ".fbi");
    std::vector<test::DataFile> files{{"units/drum.fbi", "[UNITINFO] { unitname=drum; }"},
                                      {"units/flute.fbi", "[UNITINFO] { unitname=flute; }"}};
    for (const std::string& name : names) files.emplace_back(name, "torn");
    testing::internal::CaptureStderr();
    TypeRegistry registry;
    setupRegistry(registry, test::dataSet(files));
    const std::string log = testing::internal::GetCapturedStderr();
    EXPECT_TRUE(log.starts_with("types: 2 types, 0 armed, ")) << log.substr(0, 200);
    EXPECT_NE(log.find("torn1100.fbi"), log.npos);
    EXPECT_EQ(log.find("torn1299.fbi"), log.npos);
    EXPECT_TRUE(log.ends_with(" more\n")) << log.substr(log.size() - 200);
}

// A file that is not understood leaves no other trace.
TEST(Findings, NameTheFilesBehindNumbersThatCannotBeRight) {
    sides::load(test::dataSet({{"gamedata/sidedata.tdf",
                                "[SIDE0]{name=TARN; commander=tarcmd;} [SIDE1]{name=SCREE; commander=scrcmd;}"
                                "[SIDE2]{name=NOBODY;}"}}));
    test::TypeData data;
    for (const auto& [path, text] :
         {std::pair("weapons/gun.tdf", "[gun] { }"), {"gamedata/moveinfo.tdf", "[WALK2] { maxslope=20; }"}})
        data.add(path, text);
    data.unit("tarcmd", "weapon1=gun; builder=1;").unit("wall", "");
    TypeRegistry registry;
    data.load(registry);
    const Findings found = findingsIn(registry);
    EXPECT_EQ(found.summary(), "2 types, 1 armed, 0 builders with menus, 1 movement class");
    EXPECT_EQ(found.doubts(),
              (std::vector<std::string>{"none of 1 builders have a menu: see canbuild/*.tdf",
                                        "side SCREE has no commander: see gamedata/sidedata.tdf"}));
    hpi::mountRetailRoot(test::demoInstallation(), {}, {});  // gives the other tests their sides back
}

}  // namespace
}  // namespace vh::sim
