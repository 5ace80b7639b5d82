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

TEST(MountForReplay, NamesTheFileThatIsMissing) {
    net::ReplayHeader mods, map;
    mods.map = map.map = "tollgate";
    mods.modKey = map.mapKey = "1a2b3c4d" + std::string(56, '0');
    for (const auto& [replay, expected] :
         {std::pair(mods, "its game mods are missing: copy ModCache/1a2b3c4d... from a player of it"),
          std::pair(map, "its map is missing: copy MapCache/1a2b3c4d... from a player of it (tollgate)")}) {
        try {
            mountForReplay(replay, test::demoInstallation(), {});
            ADD_FAILURE() << expected;
        } catch (const std::runtime_error& fault) {
            EXPECT_STREQ(fault.what(), expected);
        }
    }
}

}  // namespace
}  // namespace vh::client
