/*
 * Writes pictures with the demo's writers, reads them back with the loaders under data/art and
 * compares the pixels. One helper draws a picture of palette indexes, another turns it into the
 * RGBA bytes the loader should return. The table of shades is checked directly, without a loader.
 */
#include "demo/writers/pictures.h"

#include "data/art/gaf.h"
#include "data/art/palette.h"
#include "demo/art/palette.h"
#include "demo/writers/gaf.h"

#include <cstdlib>
#include <gtest/gtest.h>

namespace vh::demo {
namespace {

// Runs of every length, holes, and indexes that look like codes.
Canvas motley(int width, int height) {
    Canvas picture(width, height);
    // Rows repeat in fours: one of a single colour, one that climbs by 7 at each pixel, and two
    // with runs of y + 1 pixels. Values wrap at 256, so x = 37 in the second row gives 259, stored
    // as 3.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            picture.at(x, y) = static_cast<std::uint8_t>(y % 4 == 0   ? 9
                                                         : y % 4 == 1 ? x * 7
                                                                      : 190 + x / (y + 1));
    return picture;
}

// A hole becomes four zero bytes. It is an int so that -1, which no index equals, can stand for a
// picture without holes.
Bytes shown(const Canvas& picture, int hole) {
    Bytes rgba;
    for (std::uint8_t index : picture.pixels) {
        const Rgb color = palette()[index];
        if (index == hole) rgba.insert(rgba.end(), 4, 0);
        else rgba.insert(rgba.end(), {color.r, color.g, color.b, 255});
    }
    return rgba;
}

TEST(DemoPictures, AnimationsReadAsTheyWereDrawn) {
    GafFrame raw, runs, twin, nothing;
    raw.picture = motley(37, 11), raw.coding = GafCoding::Raw, raw.xOffset = -3, raw.yOffset = 12;
    // At 300 columns, the rows of a single colour are longer than a byte can count.
    runs.picture = motley(300, 9), runs.duration = 400;
    twin.picture = Canvas(20, 20), twin.xOffset = 4, twin.yOffset = 4;
    twin.parts = {GafFrame{Canvas(2, 2, 20)}, GafFrame{Canvas(1, 1, 30), -5, 0}};
    nothing.duration = 0;

    const auto colors = gaf::Palette::fromBytes(writePalette(), "palette");
    const auto read =
        gaf::load(writeGaf({{"A", {raw, runs}, false}, {"b", {twin, nothing}}}), colors, gaf::noKey, "");
    // The lines below index into these lists, so a wrong size has to end the test here.
    ASSERT_EQ(read.size(), 2U);
    ASSERT_EQ(read[0].frames.size(), 2U);
    EXPECT_EQ(read[0].name, "A");
    EXPECT_EQ(read[0].entryFlag, 0);
    EXPECT_EQ(read[0].frames[0].pixels, shown(raw.picture, raw.transparent));
    EXPECT_EQ(read[0].frames[0].xOffset, -3);
    EXPECT_EQ(read[0].frames[1].pixels, shown(runs.picture, runs.transparent));
    EXPECT_EQ(read[0].frames[1].rawDuration, 400);
    // A part lands at the frame's offset minus its own: the second at 4 - (-5) = 9 across and 4 -
    // 0 = 4 down, the first at 4, 4.
    Canvas composed(20, 20, 9);
    for (int y : {4, 5})
        for (int x : {4, 5}) composed.at(x, y) = 20;
    composed.at(9, 4) = 30;
    EXPECT_EQ(read[1].frames[0].pixels, shown(composed, 9));
    EXPECT_TRUE(read[1].frames[1].pixels.empty());
}

TEST(DemoPictures, PcxReadsAsItWasDrawn) {
    // Columns added as padding must not show up in the image, whose width stays 201 both times.
    for (int padding : {0, 3}) {
        const Canvas picture = motley(201, 40);
        const gaf::Image image = gaf::loadPcx(writePcx(picture, padding), "picture");
        EXPECT_EQ(image.width, 201);
        EXPECT_EQ(image.pixels, shown(picture, -1)) << "with " << padding << " columns more";
    }
}

// A shade that falls on the key's colour would be a hole in a model.
TEST(DemoPictures, ShadesAvoidTheKey) {
    const Bytes shades = writeShades();
    ASSERT_EQ(shades.size(), 8192U);
    for (std::size_t i = 0; i < 256; ++i) {
        // Row 20 of the 32 leaves each index as it is, the key included, which is why the key is
        // left out of the check below.
        EXPECT_EQ(shades[20 * 256 + i], i);
        if (i == colors::key) continue;
        for (std::size_t row = 0; row < 32; ++row) EXPECT_NE(shades[row * 256 + i], colors::key) << i;
    }
}

}  // namespace
}  // namespace vh::demo
