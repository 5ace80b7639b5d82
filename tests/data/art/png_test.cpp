/*
 * Writes PNG files with the project's own writer and reads them back with libpng, so a mistake in
 * the writer cannot be hidden by a matching one in a reader of its own. Refused sizes and failed
 * writes are checked by the text of the error and by what is left on disk. The fixture gives each
 * test a fresh folder and removes it afterwards.
 */
#include "data/art/png.h"

#include <functional>
#include <gtest/gtest.h>
#include <png.h>

namespace vh {
namespace {

namespace fs = std::filesystem;

struct PngTest : testing::Test {
    fs::path folder = fs::path(testing::TempDir()) / "vh_png";
    void SetUp() override { fs::create_directories(folder); }
    void TearDown() override { fs::remove_all(folder); }
};

// Decodes with the reference library, to the channels that the caller wrote.
Bytes decoded(const fs::path& file, std::uint32_t format, int width, int height) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    EXPECT_TRUE(png_image_begin_read_from_file(&image, file.c_str())) << image.message;
    EXPECT_EQ(image.width, static_cast<std::uint32_t>(width));
    EXPECT_EQ(image.height, static_cast<std::uint32_t>(height));
    // After the start of reading, the format is the one found in the file. It is left as it is, so
    // that libpng hands out the stored channels without converting them.
    EXPECT_EQ(image.format, format) << "the file stores another kind of pixel";
    Bytes pixels(PNG_IMAGE_SIZE(image));
    EXPECT_TRUE(png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr)) << image.message;
    return pixels;
}

Bytes noise(std::size_t size) {
    Bytes bytes(size);
    std::uint32_t state = 1;
    // The state wraps at 32 bits. The top byte is taken because the low bits of such a generator
    // repeat after a few steps.
    for (std::uint8_t& byte : bytes)
        byte = static_cast<std::uint8_t>((state = state * 1664525 + 1013904223) >> 24);
    return bytes;
}

// Only runtime errors become text; an exception of another type leaves this function and fails the
// test.
std::string messageOf(const std::function<void()>& action) {
    try {
        action();
    } catch (const std::runtime_error& error) {
        return error.what();
    }
    return "no error";
}

TEST_F(PngTest, ReadsBackAsItWasWritten) {
    const Bytes rgba = noise(5 * 3 * 4);
    png::write(folder / "screen.png", 5, 3, rgba);
    EXPECT_EQ(decoded(folder / "screen.png", PNG_FORMAT_RGBA, 5, 3), rgba);

    for (const int width : {1, 1500}) {  // the wide one needs several chunks
        // The wide picture has 1500 * 700 * 3 = 3150000 bytes, and noise hardly compresses. It
        // also overwrites the narrow one under the same name.
        const Bytes rgb = noise(static_cast<std::size_t>(width) * 700 * 3);
        png::writeRgb(folder / "poster.png", width, 700, rgb);
        EXPECT_EQ(decoded(folder / "poster.png", PNG_FORMAT_RGB, width, 700), rgb);
    }
}

TEST_F(PngTest, RefusesPixelsThatDoNotFitTheSize) {
    const fs::path file = folder / "none.png";
    // 15 bytes are one too few for 2 by 2 pixels of four channels, but three too many for three
    // channels. The empty buffer does match 0 by 7, so a side of 0 needs its own check.
    const Bytes short1(2 * 2 * 4 - 1), none;
    EXPECT_EQ(messageOf([&] { png::write(file, 2, 2, short1); }), "png::write: buffer size mismatch");
    EXPECT_EQ(messageOf([&] { png::write(file, 0, 7, none); }), "png::write: buffer size mismatch");
    EXPECT_EQ(messageOf([&] { png::writeRgb(file, 2, 2, short1); }), "png::writeRgb: buffer size mismatch");
    EXPECT_FALSE(fs::exists(file));
}

TEST_F(PngTest, SaysWhenAFileCannotBeWritten) {
    const Bytes pixel(4);
    const fs::path lost = folder / "no such folder" / "a.png";
    EXPECT_EQ(messageOf([&] { png::write(lost, 1, 1, pixel); }), "cannot open " + lost.string());

    // Small enough to sit in the stream's buffer until the file is closed.
    ASSERT_TRUE(fs::exists("/dev/full")) << "this test needs a device that is always full";
    const fs::path full = folder / "full.png";
    // Opening the link works, but the device refuses the data, so the error appears only when the
    // buffer is flushed.
    fs::create_symlink("/dev/full", full);
    EXPECT_EQ(messageOf([&] { png::write(full, 1, 1, pixel); }), "write failed: " + full.string());
    // This asks for the link itself: following it would find the device, which still exists.
    EXPECT_FALSE(fs::is_symlink(full)) << "a picture cut short must not stay";
}

}  // namespace
}  // namespace vh
