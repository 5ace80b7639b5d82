#include "client/flow/match_data.h"

#include "data/archives/installation.h"
#include "net/wire/replay_header.h"
#include "tests/support/data_set.h"
#include "tests/support/temp_folder.h"
#include "ui/settings/settings.h"

#include <filesystem>
#include <gtest/gtest.h>

namespace vh::client {
namespace {

TEST(MountForReplay, HidesThePlayersOwnFeaturesAsTheMatchDid) {
    const test::TempFolder own;
    own.write("Maps/features/own.tdf", "[tree]{blocking=0;}");
    const std::filesystem::path before = hpi::userMapRoot();
    hpi::setUserMapRoot(own.path);
    EXPECT_TRUE(hpi::mountRetailRoot(test::demoInstallation(), {}, {}).has("features/own.tdf"));

    net::ReplayHeader mission, map;
    mission.mission = "tarn01.ota:0";
    map.map = "tollgate";
    for (const net::ReplayHeader& replay : {mission, map})
        EXPECT_FALSE(mountForReplay(replay, test::demoInstallation(), {}).vfs.has("features/own.tdf"));
    hpi::setUserMapRoot(before);
}

TEST(MountForReplay, NamesTheFileWithItsModsWhereTheyAreMissing) {
    net::ReplayHeader replay;
    replay.map = "tollgate";
    replay.modKey = "1a2b3c4d" + std::string(56, '0');
    try {
        mountForReplay(replay, test::demoInstallation(), {});
        FAIL();
    } catch (const std::runtime_error& fault) {
        EXPECT_STREQ(fault.what(),
                     "its game mods are missing: copy ModCache/1a2b3c4d... from a player of it");
    }
}

}  // namespace
}  // namespace vh::client
