/*
 * Writes small AVI files, decodes them from memory and compares pictures and sound with what went
 * in. The frames are computed from their number alone, so a test can rebuild the wanted pixels
 * instead of storing them. Other tests hand the movie a foreign colour coding, a playlist, damaged
 * headers and the demo's own files. Pictures come from nextFrame until it returns false, and
 * drainAudio appends the sound decoded so far.
 */
#include "media/video/movie.h"

#include "base/files.h"
#include "demo/art/noise.h"
#include "demo/writers/avi.h"
#include "tests/support/data_set.h"
#include "tests/support/stream/footage.h"
#include "tests/support/temp_folder.h"

#include <gtest/gtest.h>
#include <tuple>
#include <utility>
#include <vector>

namespace vh::video {
namespace {

namespace fs = std::filesystem;

// Runs, single pixels and unchanged stretches of every length, in an odd width.
demo::Canvas patchwork(int frame) {
    // Row y repeats a value over 1 + y³ pixels: single pixels in row 0, pairs in row 1, runs of 9
    // in row 2, one value across in row 8. Bands 20 pixels wide take turns: the even ones stay the
    // same in all frames, the odd ones change with every second frame.
    demo::Canvas canvas(301, 9);
    for (int y = 0; y < canvas.height; ++y)
        for (int x = 0; x < canvas.width; ++x)
            canvas.at(x, y) =
                static_cast<std::uint8_t>(demo::hash(x / (1 + y * y * y), x / 20 % 2 ? frame / 2 : 0));
    return canvas;
}

demo::Colors colorsAt(int frame) {
    demo::Colors colors;
    // The blue part differs in each frame, so frames 0 and 1, which have equal indices, still
    // differ in colour. The highest, 40 * 5 = 200, fits a byte.
    for (int i = 0; i < 256; ++i)
        colors[i] = {std::uint8_t(i), std::uint8_t(255 - i), std::uint8_t(40 * frame)};
    return colors;
}

Bytes sixFrames(std::span<const double> sound) {
    demo::AviWriter avi(301, 9, 15);
    for (int frame = 0; frame < 6; ++frame) avi.add(patchwork(frame), colorsAt(frame));
    return avi.finish(sound, 22050);
}

TEST(Movie, GivesEveryPictureInItsExactColoursAndAllTheSound) {
    Movie movie;
    // Six frames at 15 per second last 0.4 seconds, which is 8820 samples at 22050 Hz.
    ASSERT_TRUE(movie.open(sixFrames(std::vector(8820, 0.25))));
    EXPECT_EQ(std::tuple(movie.width(), movie.height(), movie.fps(), movie.frameCount(), movie.pixelAspect()),
              std::tuple(301, 9, 15.0, 6, 1.0));
    EXPECT_EQ(std::tuple(movie.audioRate(), movie.audioChannels()), std::tuple(22050, 1));
    Bytes rgba, sound;
    for (int frame = 0; frame < 6; ++frame) {
        Bytes meant;
        for (const std::uint8_t index : patchwork(frame).pixels)
            meant.insert(meant.end(), {index, std::uint8_t(255 - index), std::uint8_t(40 * frame), 255});
        ASSERT_TRUE(movie.nextFrame(rgba));
        EXPECT_TRUE(rgba == meant) << "frame " << frame;
        movie.drainAudio(sound);
    }
    // Asked twice, because the end must hold until rewind.
    EXPECT_FALSE(movie.nextFrame(rgba));
    EXPECT_FALSE(movie.nextFrame(rgba));
    ASSERT_EQ(sound.size(), 2 * 8820U);
    // Byte 1000 is the start of sample 500, and 0.25 * 32767 is 8191.
    EXPECT_EQ(i16At(sound, 1000), 8191);
    movie.rewind();
    EXPECT_TRUE(movie.nextFrame(rgba));
}

TEST(Movie, ExchangesTheWeightsOfTheColourDifferences) {
    const std::string file =
        test::outputOf("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "color=0xC86432:32x32:d=0.1", "-c:v",
                                  "mjpeg", "-f", "avi", "-"});
    Movie movie;
    Bytes rgba;
    ASSERT_TRUE(movie.open({file.begin(), file.end()}) && movie.nextFrame(rgba));
    EXPECT_EQ(movie.audioChannels(), 0);
    // The source colour is 200, 100, 50. Red comes out higher because its difference gets the
    // larger weight that is usually blue's; blue, whose difference is negative, is lowered less
    // and ends at 57.
    EXPECT_TRUE(test::looksLike({rgba[0], rgba[1], rgba[2]}, {233, 137, 57}));
}

TEST(Movie, OpensNoFileThatAPlaylistNames) {
    const test::TempFolder folder;
    folder.write("other.avi", sixFrames({}));
    const fs::path before = fs::current_path();
    // The named file is a playable movie in the current folder, so the name would resolve if it
    // were followed.
    fs::current_path(folder.path);
    const ByteView list = viewOf("ffconcat version 1.0\nfile other.avi\n");
    Movie movie;
    EXPECT_FALSE(movie.open({list.begin(), list.end()}));
    fs::current_path(before);
}

TEST(Movie, OutlivesDamageToAnyWordOfItsHeaders) {
    const Bytes whole = sixFrames(std::vector(800, 0.25));
    Movie movie;
    EXPECT_FALSE(movie.open({}));
    testing::internal::CaptureStderr();                                // FFmpeg has much to say.
    // Hits the last byte of each 4-byte word, the highest in little-endian order, which makes a
    // number huge or negative. The steps go 3, 7 up to 215, then on from 1239.
    for (std::size_t at = 3; at < 1360; at += at == 215 ? 1024 : 4) {  // The palette is passed over.
        Bytes damaged = whole, rgba;
        damaged[at] = 0xFF;
        if (!movie.open(std::move(damaged))) continue;
        EXPECT_GE(movie.audioRate(), 0);
        while (movie.nextFrame(rgba)) EXPECT_EQ(rgba.size(), 4U * movie.width() * movie.height());
    }
    testing::internal::GetCapturedStderr();
}

TEST(Movie, TheDemoHasFiveWithSound) {
    for (const auto& [name, seconds] :
         {std::pair{"1.zrb", 4}, {"2.ZRB", 12}, {"3.zrb", 5}, {"4.zrb", 5}, {"5.zrb", 5}}) {
        Movie movie;
        ASSERT_TRUE(movie.open(readFile(test::demoInstallation() / "Data" / name))) << name;
        Bytes rgba, sound;
        int frames = 0;
        for (; movie.nextFrame(rgba); ++frames) movie.drainAudio(sound);
        // At 15 frames per second and two bytes per sample, 4 seconds make 60 frames and 176400
        // bytes.
        EXPECT_EQ(frames, 15 * seconds) << name;
        EXPECT_EQ(sound.size(), 2U * 22050 * seconds) << name;
    }
}

}  // namespace
}  // namespace vh::video
