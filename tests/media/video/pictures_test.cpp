/*
 * Checks the scaler, the pointer stamper and the seam filter on pictures so small that the wanted
 * bytes can be worked out by hand. Larger noise pictures hold the scaler's fast paths to a plain
 * sum and its helper threads to the result without them. Pictures are tightly packed, four bytes
 * to a pixel, unless a stride is given.
 */
#include "media/video/cursor_stamper.h"
#include "media/video/deblock.h"
#include "media/video/rgba_scaler.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <random>
#include <utility>
#include <vector>

namespace vh::video {
namespace {

Bytes greys(std::initializer_list<int> values) {
    Bytes rgba;
    for (const int value : values) rgba.insert(rgba.end(), 4, static_cast<std::uint8_t>(value));
    return rgba;
}

Bytes noise(int width, int height) {
    Bytes rgba(std::size_t{4} * width * height);
    // The default seed gives the same noise in each run, so a failure can be repeated.
    std::minstd_rand random;
    for (std::uint8_t& byte : rgba) byte = static_cast<std::uint8_t>(random() >> 8);
    return rgba;
}

Bytes scaled(RgbaScaler& scaler, const RgbaSource& from, int width, int height) {
    Bytes out(std::size_t{4} * width * height);
    scaler.scale(from, {out.data(), width, height});
    return out;
}

TEST(RgbaScaler, EnlargesLinearlyAndShrinksByArea) {
    RgbaScaler scaler(0);
    const Bytes four = greys({0, 255, 100, 7}), three = greys({0, 90, 255});
    // Pixel centres are mapped: column x of 5 reads from (x + 0.5) * 2 / 5 - 0.5. Column 1 gives
    // 0.1 and so a tenth of 255, 25; column 2 gives 0.5 and so 128; columns 0 and 4 fall outside
    // and take the border pixel.
    EXPECT_EQ(scaled(scaler, {four.data(), 2, 2}, 5, 3),
              greys({0, 25, 128, 229, 255, 50, 58, 91, 123, 131, 100, 91, 54, 16, 7}));
    EXPECT_EQ(scaled(scaler, {four.data(), 2, 2}, 1, 1), greys({91}));
    // Each new pixel covers one and a half old ones: (0 + 90 / 2) / 1.5 = 30 and (90 / 2 + 255) /
    // 1.5 = 200.
    EXPECT_EQ(scaled(scaler, {three.data(), 3, 1}, 2, 1), greys({30, 200}));
    EXPECT_EQ(scaled(scaler, {three.data(), 1, 3}, 1, 2), greys({30, 200}));
    // The stride of 8 bytes is two pixels, so the rows start at the values 0 and 100.
    EXPECT_EQ(scaled(scaler, {four.data(), 1, 2, 8}, 1, 2), greys({0, 100})) << "a copy keeps to the stride";
}

// The width leaves a rest after the vectors, so both the vector code and the plain code are held to the sum.
TEST(RgbaScaler, ShrinksByAWholeFactorToTheRoundedMean) {
    RgbaScaler scaler(0);
    for (const int factor : {2, 4}) {
        constexpr int width = 11, height = 3;
        const Bytes rgba = noise(factor * width, factor * height);
        const RgbaSource from{rgba.data(), factor * width, factor * height};
        const Bytes out = scaled(scaler, from, width, height);
        for (int i = 0; i < std::ssize(out); ++i) {
            // Starting at half the divisor makes the division round: 0, 255, 100 and 7 add up to
            // 362, and (362 + 2) / 4 is 91.
            int sum = factor * factor / 2;
            for (int k = 0; k < factor * factor; ++k)
                sum +=
                    from.at(i / 4 % width * factor + k % factor, i / 4 / width * factor + k / factor)[i % 4];
            ASSERT_EQ(out[i], sum / (factor * factor)) << "byte " << i << ", factor " << factor;
        }
    }
}

TEST(RgbaScaler, GivesTheSameBytesWithHelpers) {
    const Bytes rgba = noise(1201, 803);
    RgbaScaler alone(0), helped(4);
    // The first size comes again at the end, so a scaler that has worked at another size must give
    // the same bytes.
    for (const auto& [width, height] : {std::pair{802, 533}, {1300, 9}, {802, 533}})
        EXPECT_TRUE(scaled(alone, {rgba.data(), 1201, 803}, width, height) ==
                    scaled(helped, {rgba.data(), 1201, 803}, width, height));
}

TEST(CursorStamper, ScalesPlacesAndClipsThePointer) {
    struct Case {
        float x, y, scale;
        int hot;
        int pixels, firstX, firstY;
    };
    CursorStamper stamper;
    // The view of 192 by 108 shrinks to two thirds, and the pointer's 32 pixels to 21. In the
    // second case it is 43 wide, starts at (96 - 3 * 2) * 2 / 3 = 60, and the lower edge leaves 72
    // - 32 = 40 rows. In the third it starts at -10, so 11 columns remain.
    for (const Case c : {Case{96, 54, 1, 0, 21 * 21, 64, 36},
                         {96, 54, 2, 3, 43 * 40, 60, 32},
                         {-15, 0, 1, 0, 11 * 21, 0, 0},
                         {-100, 54, 1, 0, 0, 0, 0},
                         {96, 54, 0, 0, 0, 0, 0}}) {
        const auto white =
            std::make_shared<CursorImage>(CursorImage{32, 32, c.hot, c.hot, Bytes(32 * 32 * 4, 255)});
        // The background is 9, so the bytes of 255 are just those the white pointer has written.
        Bytes frame(128 * 72 * 4, 9);
        EXPECT_EQ(stamper.stamp({frame.data(), 128, 72}, {white, c.x, c.y, c.scale, 192, 108}), c.pixels > 0);
        EXPECT_EQ(std::ranges::count(frame, 255), 4 * c.pixels);
        if (c.pixels == 0) continue;
        EXPECT_EQ(std::ranges::find(frame, 255) - frame.begin(), 4 * (c.firstY * 128 + c.firstX));
    }
}

TEST(CursorStamper, LetsNoColourOfClearPixelsIntoTheOutline) {
    const auto image = std::make_shared<CursorImage>(CursorImage{2, 1, 0, 0, {200, 0, 0, 255, 0, 255, 0, 0}});
    Bytes frame{0, 0, 100, 255};
    CursorStamper().stamp({frame.data(), 1, 1}, {image, 0, 0, 1, 2, 1});
    // Opaque red and clear green shrink into one pixel of half coverage: red 200 / 2 = 100, blue
    // 100 / 2 = 50. Green stays 0, as its alpha gives it no weight.
    EXPECT_EQ(frame, (Bytes{100, 0, 50, 255}));
}

TEST(Deblock, SoftensSeamsAndKeepsEdges) {
    const auto rowAfter = [](int left, int right) {
        Bytes rgba;
        for (int i = 0; i < 6 * 4; ++i)
            rgba.insert(rgba.end(), 4, static_cast<std::uint8_t>(i % 6 < 4 ? left : right));
        deblock(rgba, 6, 4);
        // Columns 2 to 5 of the first row; the seam lies between columns 3 and 4.
        return std::vector<int>{rgba[8], rgba[12], rgba[16], rgba[20]};
    };
    // A step of 17 is softened by moving both neighbours of the seam by 4; a step of 18 counts as
    // an edge and stays.
    EXPECT_EQ(rowAfter(100, 117), (std::vector{100, 104, 113, 117}));
    EXPECT_EQ(rowAfter(100, 118), (std::vector{100, 100, 118, 118}));
}

}  // namespace
}  // namespace vh::video
