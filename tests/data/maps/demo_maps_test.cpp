// The demo's writers know the formats from another pair of eyes than the readers. Whatever a reader takes
// from a file must therefore be enough to write the very same bytes again.

#include "data/maps/minimap.h"
#include "data/maps/scenario.h"
#include "data/maps/tnt.h"
#include "demo/content/maps.h"
#include "demo/installation.h"

#include <gtest/gtest.h>

namespace vh {
namespace {

TEST(DemoMaps, ReadBackToTheLastByte) {
    demo::Files files;
    demo::addMaps(files);
    int maps = 0;
    for (const auto& [path, bytes] : files) {
        if (!path.ends_with(".tnt")) continue;
        ++maps;
        const tnt::Map map = tnt::Map::load(bytes, path);
        EXPECT_TRUE(map.save() == bytes) << path;
        EXPECT_EQ(terrain::minimapContent(map), terrain::vhMinimapFit(map.tilesWide, map.tilesHigh)) << path;
    }
    EXPECT_GT(maps, 0);
}

TEST(DemoMaps, TheirScenariosPlaceEverySeat) {
    for (const demo::Plan& plan : demo::maps()) {
        const tnt::Scenario scenario = tnt::Scenario::parse(demo::writeScenario(plan, plan.file));
        EXPECT_EQ(scenario.missionName, plan.title);
        EXPECT_EQ(scenario.minWindSpeed, plan.leastWind);
        // The record holds the first way to play a map, which is the one for the fewest.
        std::vector<demo::Spot> starts = demo::startsOf(plan);
        starts.resize(static_cast<std::size_t>(plan.seats.front()));
        ASSERT_EQ(scenario.startPositions.size(), starts.size()) << plan.file;
        for (std::size_t i = 0; i < starts.size(); ++i) {
            const tnt::StartPos expected{static_cast<std::int32_t>(i + 1),
                                         static_cast<std::int32_t>(starts[i].x),
                                         static_cast<std::int32_t>(starts[i].z)};
            EXPECT_EQ(scenario.startPositions[i], expected) << plan.file << " " << i;
        }
        const std::string written = scenario.write();
        EXPECT_EQ(tnt::Scenario::parse(viewOf(written)).write(), written) << plan.file;
    }
}

TEST(DemoMaps, TerrainSectionsReadBackToTheLastByte) {
    demo::TileMap picture{.tilesWide = 2, .tilesHigh = 1, .places = {1, 0}, .tiles = Bytes(2 * 1024, 7)};
    picture.tiles.back() = 9;
    const std::vector<std::uint8_t> heights = {1, 2, 3, 4, 5, 6, 7, 8};
    for (const int version : {2, 3}) {
        const tnt::Map map = tnt::Map::loadSct(demo::writeSct(picture, heights, version), "section");
        EXPECT_EQ(map.width, 4);
        EXPECT_EQ(map.heights, heights);
        EXPECT_EQ(map.tileMap, picture.places);
        EXPECT_EQ(map.tileGfx, picture.tiles);
    }
}

}  // namespace
}  // namespace vh
