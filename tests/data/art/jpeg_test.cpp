/*
 * Encodes generated pictures, decodes them again and compares pixels, sizes and error messages.
 * Where a test needs a stream that the encoder does not write, it patches the frame header of an
 * encoded one. Errors are compared as text, with "none" standing for success.
 */
#include "data/art/jpeg.h"

#include "tests/support/fault.h"

#include <algorithm>
#include <cstdlib>
#include <gtest/gtest.h>
#include <tuple>

namespace vh {
namespace {

using test::faultOf;

TEST(Jpeg, KeepsAPictureButItsAlpha) {
    constexpr int width = 61, height = 40;
    Bytes picture;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            // Single columns of pure colour: they would smear with coarser colour than light.
            for (const int value : {x % 2 ? 250 : 5, 6 * y, 128, x})
                picture.push_back(static_cast<std::uint8_t>(value));

    const Bytes stream = jpeg::encode(width, height, picture, 100);
    const jpeg::Image image = jpeg::load(stream);
    ASSERT_EQ(image.width, width);
    ASSERT_EQ(image.height, height);
    ASSERT_EQ(image.rgba.size(), picture.size());
    for (std::size_t i = 0; i < picture.size(); ++i)
        ASSERT_LE(std::abs(image.rgba[i] - (i % 4 == 3 ? 255 : picture[i])), i % 4 == 3 ? 0 : 4) << i;

    // A different alpha must not change a single byte of the stream, so encoding has to ignore it.
    for (std::size_t i = 3; i < picture.size(); i += 4) picture[i] = 0;
    EXPECT_EQ(jpeg::encode(width, height, picture, 100), stream);
}

TEST(Jpeg, ReadsSamplingThatHasNoName) {
    // The encoder writes no such files. A changed header makes one of which at least the first block is
    // right.
    constexpr std::uint8_t frameStart[] = {0xFF, 0xC0};
    // Offsets count from the 0xFF of the marker: marker, length and precision take five bytes,
    // then come the height at 5 and the width at 7. Both are stored high byte first. The high byte
    // of 64 is 0, so patching the low byte is enough.
    constexpr std::size_t sizeAt = 5, lightSamplingAt = 11;
    // 0x42 means 4 by 2 light samples in a coding unit, which makes the unit 32 by 16 pixels; 0x31
    // makes it 24 by 8. The patched size is exactly one unit.
    for (const auto& [sampling, width, height] : {std::tuple(0x42, 32, 16), {0x31, 24, 8}}) {
        Bytes stream = jpeg::encode(64, 64, Bytes(64 * 64 * 4, 128), 90);
        const auto frame = std::ranges::search(stream, frameStart).begin();
        frame[sizeAt + 1] = static_cast<std::uint8_t>(height);
        frame[sizeAt + 3] = static_cast<std::uint8_t>(width);
        frame[lightSamplingAt] = static_cast<std::uint8_t>(sampling);
        const jpeg::Image image = jpeg::load(stream);
        EXPECT_EQ(image.width, width);
        EXPECT_EQ(image.rgba[0], 128);
    }
}

TEST(Jpeg, ReportsWhatItCannotDo) {
    const Bytes noise = [] {
        Bytes bytes(64 * 64 * 4);
        std::uint32_t seed = 1;
        for (std::uint8_t& value : bytes)
            value = static_cast<std::uint8_t>((seed = seed * 1664525 + 1013904223) >> 24);
        return bytes;
    }();
    const Bytes stream = jpeg::encode(64, 64, noise, 92);
    const auto decoding = [](ByteView bytes) { return faultOf([&] { jpeg::load(bytes); }); };
    EXPECT_EQ(decoding(stream), "none");
    // A cut picture is shown as far as it goes.
    EXPECT_EQ(decoding(ByteView(stream).first(stream.size() / 2)), "none");
    EXPECT_EQ(decoding(ByteView(stream).first(100)), "JPEG decode failed");
    EXPECT_EQ(decoding({}), "JPEG decode failed");
    // 64 is stored as 0x0040, so a high byte of 0xff makes each side 0xff40 = 65344. At four bytes
    // a pixel that would be about 17 GB.
    Bytes huge = stream;
    for (std::size_t i = 0; i + 8 < huge.size(); ++i)
        if (huge[i] == 0xff && huge[i + 1] == 0xc0)
            huge[i + 5] = huge[i + 7] = 0xff;  // the sides in the frame header
    EXPECT_EQ(decoding(huge), "JPEG decode failed");

    // Comparing sizes alone would accept two of these calls: 0 by 64 matches an empty buffer, and
    // -64 by -64 multiplies to the right 16384 bytes. The sides themselves must be checked as
    // well.
    const auto encoding = [&](int width, int height, std::size_t size) {
        return faultOf([&] { jpeg::encode(width, height, ByteView(noise).first(size), 92); });
    };
    EXPECT_EQ(encoding(0, 64, 0), "jpeg::encode: buffer size mismatch");
    EXPECT_EQ(encoding(64, 64, noise.size() - 1), "jpeg::encode: buffer size mismatch");
    EXPECT_EQ(encoding(-64, -64, noise.size()), "jpeg::encode: buffer size mismatch");
}

}  // namespace
}  // namespace vh
