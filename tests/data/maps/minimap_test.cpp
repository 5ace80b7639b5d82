/*
 * Builds tiny maps in memory and checks the 252 x 252 minimap made from them: its proportions, the
 * colour of its tiles, what cancelling leaves behind, and the palette used for matching. The
 * colour and cancel tests share a two-tone map and a grey palette whose index equals its level
 * except at two doubled entries, so an expected pixel can be read as a brightness.
 */
#include "data/maps/minimap.h"

#include "data/art/palette.h"
#include "data/maps/tnt.h"
#include "tests/support/data_set.h"

#include <gtest/gtest.h>

namespace vh::terrain {
namespace {

using Size = std::pair<std::int32_t, std::int32_t>;

// 4 x 2 tiles: the left half light, the right half dark, one tile that does not exist.
tnt::Map twoTones() {
    tnt::Map map;
    map.tilesWide = 4;
    map.tilesHigh = 2;
    map.tileCount = 2;
    map.tileGfx.assign(tnt::tilePixels, 200);
    // resize fills only what it adds, so graphic 0 stays 200 and graphic 1 becomes 50.
    map.tileGfx.resize(2 * tnt::tilePixels, 50);
    map.tileMap = {0, 0, 1, 1, 0, 0, 1, 7};
    return map;
}

// Greys in which 50 and 51 are the same colour, and so are 0 and 1.
gaf::Palette greys() {
    gaf::Palette palette;
    for (std::size_t i = 0; i < 256; ++i) {
        // The doubled levels make the nearest match a tie, and the tests expect the lower index:
        // 50, not 51, and 0, not 1.
        const auto level = static_cast<std::uint8_t>(i == 51 || i == 1 ? i - 1 : i);
        palette.colors[i] = {level, level, level, 255};
    }
    return palette;
}

TEST(Minimap, TheLongerSideFillsThePicture) {
    EXPECT_EQ(vhMinimapFit(64, 32), Size(252, 126));
    EXPECT_EQ(vhMinimapFit(32, 64), Size(126, 252));
    // Scaled down, the short side would be 252 / 1000, less than a pixel, so it is held at 1.
    EXPECT_EQ(vhMinimapFit(1000, 1), Size(252, 1));

    tnt::Map map;
    map.tilesWide = 128;
    map.tilesHigh = 64;
    map.minimapWidth = map.minimapHeight = 252;
    EXPECT_EQ(minimapContent(map), Size(252, 126));
    map.minimapWidth = 100;
    map.minimapHeight = 80;
    EXPECT_EQ(minimapContent(map), Size(100, 80));
}

TEST(Minimap, EachTileTakesThePaletteColourNearestToItsMean) {
    tnt::Map map = twoTones();
    // A mean of 50.5 rounds down.
    std::fill_n(map.tileGfx.begin() + tnt::tilePixels, tnt::tilePixels / 2, std::uint8_t{52});
    std::fill_n(map.tileGfx.begin() + tnt::tilePixels, tnt::tilePixels / 4, std::uint8_t{50});
    generateMinimap(map, greys(), {});
    ASSERT_EQ(map.minimap.size(), 252U * 252U);
    const auto at = [&map](std::size_t x, std::size_t y) { return int{map.minimap[y * 252 + x]}; };
    EXPECT_EQ(at(0, 0), 200);
    EXPECT_EQ(at(125, 125), 200);
    // Four tiles share 252 columns, 63 each, so column 126 is the first of the third tile.
    EXPECT_EQ(at(126, 0), 50);
    EXPECT_EQ(at(251, 125), 0);  // no such tile: black
    EXPECT_EQ(at(0, 126), 0);    // below the map
}

TEST(Minimap, CancelledWorkChangesNothing) {
    const auto stop = std::make_shared<std::atomic<bool>>(true);
    tnt::Map map = twoTones();
    EXPECT_THROW(generateMinimap(map, greys(), stop), std::runtime_error);
    EXPECT_EQ(map.minimapWidth, 0);
    // The preview reports cancelling by an empty picture, where generateMinimap throws.
    EXPECT_TRUE(minimapPreview(map, greys(), stop).pixels.empty());

    const MinimapPicture picture = minimapPreview(map, greys(), {});
    EXPECT_EQ(picture.contentHeight, 126);
    ASSERT_EQ(picture.pixels.size(), 252U * 252U * 4U);
    EXPECT_EQ(picture.pixels[0], 200);
    EXPECT_EQ(picture.pixels[3], 255);
}

TEST(Minimap, AMissingOrBrokenPaletteTurnsTheGameGrey) {
    Bytes colours(1024, 0);
    // An entry takes four bytes, so this is the red of entry 7. Its fourth byte stays 0, yet the
    // colour is expected opaque.
    colours[4 * 7] = 99;
    const std::string_view path = "palettes/palette.pal";
    EXPECT_EQ(loadGamePalette(test::dataSet({{path, colours}})).colors[7], (gaf::Color{99, 0, 0, 255}));
    const gaf::Color grey{7, 7, 7, 255};
    EXPECT_EQ(loadGamePalette(test::dataSet({})).colors[7], grey);
    EXPECT_EQ(loadGamePalette(test::dataSet({{path, "short"}})).colors[7], grey);
}

}  // namespace
}  // namespace vh::terrain
