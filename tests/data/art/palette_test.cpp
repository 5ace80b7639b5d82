/*
 * Assembles palettes and PCX pictures byte by byte and checks what is read from them and how bad
 * ones are refused. The colour table is chosen so that the red byte of a decoded pixel is its
 * palette index, which lets the tests compare pictures as plain lists of indexes. Damaged files
 * are made by changing one byte of a good one.
 */
#include "data/art/palette.h"

#include "demo/writers/writers.h"
#include "tests/support/fault.h"

#include <gtest/gtest.h>

namespace vh {
namespace {

using test::faultOf;

using gaf::Color;

// Colour i is (i, 1, 2).
Bytes pcx(int width, int height, int bytesPerLine, const Bytes& codes) {
    // The two fields of 53 and 60 bytes put the number of planes at offset 65, the bytes per line
    // at 66 and the first code at 128. The window names its last column and row, hence the minus
    // 1.
    demo::Writer file;
    for (const int value : {0x0A, 5, 1, 8}) file.u8(value);
    for (const int value : {0, 0, width - 1, height - 1}) file.u16(value);
    file.field("", 53);
    file.u8(1);
    file.u16(bytesPerLine);
    file.field("", 60);
    file.add(codes);
    file.u8(0x0C);
    for (int i = 0; i < 256; ++i)
        for (const int value : {i, 1, 2}) file.u8(value);
    return file.bytes;
}

// The indexes of a decoded picture, read back from its red bytes.
Bytes indexes(const gaf::Image& image) {
    Bytes result;
    for (std::size_t i = 0; i < image.pixels.size(); i += 4) {
        EXPECT_EQ(image.pixels[i + 1], 1);
        EXPECT_EQ(image.pixels[i + 2], 2);
        EXPECT_EQ(image.pixels[i + 3], 255);
        result.push_back(image.pixels[i]);
    }
    return result;
}

TEST(Palette, TellsRawFilesFromPictures) {
    Bytes raw(1024);
    for (std::size_t i = 0; i < raw.size(); ++i) raw[i] = static_cast<std::uint8_t>(i % 251);
    raw.push_back(99);
    // Raw colours take four bytes each, so colour 2 starts at byte 8. Its fourth byte, 11, does
    // not become the alpha, and the 1025th byte of the file is ignored.
    EXPECT_EQ(gaf::Palette::fromBytes(raw, "p").colors[2], (Color{8, 9, 10, 255}));

    raw[0] = 0x0A;  // also the first byte of every PCX
    raw.pop_back();
    // With exactly 1024 bytes the file is read as a raw palette in spite of its first byte.
    EXPECT_EQ(gaf::Palette::fromBytes(raw, "p").colors[0], (Color{10, 1, 2, 255}));
    EXPECT_EQ(gaf::Palette::fromBytes(pcx(1, 1, 2, {}), "p").colors[200], (Color{200, 1, 2, 255}));

    const auto fault = [](const Bytes& bytes) {
        return faultOf([&] { gaf::Palette::fromBytes(bytes, "p"); });
    };
    EXPECT_EQ(fault({}), "p: short palette");
    EXPECT_EQ(fault(Bytes(1023)), "p: short palette");
    EXPECT_EQ(fault(Bytes(1023, 0x0A)), "p: PCX without VGA palette");
    EXPECT_EQ(fault(Bytes(5000, 0x0A)), "p: PCX without VGA palette") << "a picture of 24 bits";
}

TEST(Pcx, DecodesRowsOfRuns) {
    // In the second case row 0 decodes to 1 1 2 2, as the run of 7 stops at 4 bytes, and shows 1 1
    // 2. A value of 0xc0 or more needs a run of its own, so 0xc1 0xc8 is one 200. The final 0xc5
    // has no value before the palette marker and adds nothing. In the last case 0xc0 is a run of
    // length 0 that swallows the 5.
    const struct {
        int width, height, bytesPerLine;
        Bytes codes, expected;
    } cases[] = {
        {2, 2, 2, {}, {0, 0, 0, 0}},
        // A run is cut off at the end of its row; the padding column never shows; rows without data repeat.
        {3, 4, 4, {0xc2, 1, 0xc7, 2, 3, 0xc1, 0xc8, 4, 5, 0xc5}, {1, 1, 2, 3, 200, 4, 3, 200, 4, 3, 200, 4}},
        {2, 2, 2, {7, 8, 9}, {7, 8, 9, 8}},
        {2, 1, 2, {0xc0, 5, 6, 7}, {6, 7}},
    };
    for (const auto& c : cases) {
        const gaf::Image image = gaf::loadPcx(pcx(c.width, c.height, c.bytesPerLine, c.codes), "p");
        EXPECT_EQ(image.width, c.width);
        EXPECT_EQ(image.height, c.height);
        EXPECT_EQ(indexes(image), c.expected);
    }
}

TEST(Pcx, RefusesWhatItCannotShow) {
    const auto damaged = [](std::size_t at, std::uint8_t value) {
        Bytes file = pcx(3, 2, 4, {1, 2, 3, 4});
        file[at] = value;
        return faultOf([&] { gaf::loadPcx(file, "p"); });
    };
    // Byte 1 already is 5, so this file is undamaged and proves that the later faults come from
    // the changed byte.
    EXPECT_EQ(damaged(1, 5), "none");
    EXPECT_EQ(damaged(3, 4), "p: not an 8-bit RLE PCX");
    EXPECT_EQ(damaged(2, 0), "p: not an 8-bit RLE PCX");
    EXPECT_EQ(damaged(4, 3), "p: unsupported PCX layout");     // ends before it begins
    EXPECT_EQ(damaged(9, 0x20), "p: unsupported PCX layout");  // 8195 wide
    EXPECT_EQ(damaged(65, 3), "p: unsupported PCX layout");
    // Two bytes per line cannot hold a row of three pixels.
    EXPECT_EQ(damaged(66, 2), "p: unsupported PCX layout");
    // The four codes fill offsets 128 to 131, which puts the palette marker at 132.
    EXPECT_EQ(damaged(132, 0), "p: PCX without VGA palette");
    EXPECT_EQ(faultOf([] { gaf::loadPcx(Bytes(896, 0x0A), "p"); }), "p: not an 8-bit RLE PCX");
}

}  // namespace
}  // namespace vh
