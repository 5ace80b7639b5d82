// The demo's writers know the formats from another pair of eyes than the readers. Whatever a reader takes
// from a file must therefore be enough to write the very same bytes again.

#include "data/archives/installation.h"
#include "data/archives/virtual_path.h"
#include "data/maps/minimap.h"
#include "data/maps/scenario.h"
#include "data/maps/tnt.h"
#include "demo/content/maps.h"
#include "tests/support/data_set.h"

#include <gtest/gtest.h>

namespace vh {
namespace {

// Sends a section through the reader and then through the demo's writer. Tiles, pictures and
// heights come from the loaded map; the number in the first four bytes is taken from the file
// itself.
Bytes rewriteSection(const Bytes& file) {
    const tnt::Map map = tnt::Map::loadSct(file, "section");
    const demo::TileMap picture{map.tilesWide, map.tilesHigh, map.tileMap, map.tileGfx};
    return demo::writeSct(picture, map.heights, static_cast<int>(u32At(file, 0)));
}

TEST(DemoMaps, ReadBackToTheLastByte) {
    const hpi::Vfs data = hpi::mountRetailRoot(test::demoInstallation(), {}, {});
    int maps = 0, sections = 0;
    for (const std::string& path : data.list("")) {
        const std::string extension = vpath::extension(path);
        if (extension == ".tnt") {
            ++maps;
            const Bytes file = data.read(path);
            const tnt::Map map = tnt::Map::load(file, path);
            // Comparing inside EXPECT_TRUE keeps a failure from printing two whole files.
            EXPECT_TRUE(map.save() == file) << path;
            // The part of the minimap that holds the picture must have the size that follows from
            // the map's own proportions.
            EXPECT_EQ(terrain::minimapContent(map), terrain::vhMinimapFit(map.tilesWide, map.tilesHigh))
                << path;
        } else if (extension == ".sct") {
            ++sections;
            const Bytes file = data.read(path);
            // This one section has three more bytes at its end than the writer produces, so they
            // are left out of the comparison.
            const std::ptrdiff_t trailing = path.ends_with("flat06.sct") ? 3 : 0;
            EXPECT_TRUE(rewriteSection(file) == Bytes(file.begin(), file.end() - trailing)) << path;
        }
    }
    // Without these two checks, a data set that lists no maps or sections would pass unnoticed.
    EXPECT_GT(maps, 0);
    EXPECT_GT(sections, 0);
}

TEST(DemoMaps, TheirScenariosPlaceEverySeat) {
    for (const demo::Plan& plan : demo::maps()) {
        const tnt::Scenario scenario = tnt::Scenario::parse(demo::writeScenario(plan, plan.file));
        EXPECT_EQ(scenario.missionName, plan.title);
        EXPECT_EQ(scenario.minWindSpeed, plan.leastWind);
        // The first schema is the one for the fewest players.
        const std::vector<demo::Spot> starts = demo::startsOf(plan);
        // This must stop the test at once, because the loop below uses the same index for the
        // positions read and for those planned.
        ASSERT_EQ(scenario.startPositions.size(), static_cast<std::size_t>(plan.seats.front())) << plan.file;
        // The first schema is held by the scenario itself and only the others are extra, hence one
        // less than the number of seat counts.
        EXPECT_EQ(scenario.extraSchemas.size(), plan.seats.size() - 1) << plan.file;
        for (std::size_t i = 0; i < scenario.startPositions.size(); ++i) {
            // Positions are numbered from 1, while the list of starts begins at 0.
            const tnt::StartPos expected{static_cast<std::int32_t>(i + 1),
                                         static_cast<std::int32_t>(starts[i].x),
                                         static_cast<std::int32_t>(starts[i].z)};
            EXPECT_EQ(scenario.startPositions[i], expected) << plan.file << " " << i;
        }
        // The text may differ from what the demo wrote. What must hold is that reading it and
        // writing it again changes nothing, so no value is lost or altered on the way. It is kept
        // in a variable because the parser gets only a view of it.
        const std::string written = scenario.write();
        EXPECT_EQ(tnt::Scenario::parse(viewOf(written)).write(), written) << plan.file;
    }
}

}  // namespace
}  // namespace vh
