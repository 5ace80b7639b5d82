/*
 * Makes a poster from tiles of known colour and checks the saved file and the chat lines that
 * report on it. A poster is started, fed each tile it asks for and then written in the background;
 * its result appears only when showNotes is called. The tests therefore draw first and wait for
 * the writer afterwards.
 */
#include "client/game/poster.h"

#include "base/files.h"
#include "client/view/messages.h"
#include "data/art/png.h"
#include "tests/support/temp_folder.h"
#include "tests/support/ui/surface.h"

#include <gtest/gtest.h>
#include <thread>

namespace vh::client {
namespace {

// Members are destroyed in reverse order, so the poster goes before the messages, surface and
// folder it works with.
struct PosterTest : testing::Test {
    test::TempFolder home;
    test::Surface surface{100, 80};
    Messages messages;
    Poster poster{surface.gpu, surface.clock, messages};

    std::string lastLine() const { return messages.chatLines.empty() ? "" : messages.chatLines.back().text; }
    void start(PixelSize map = {250, 100}) {
        // The first candidate is a plain file and cannot hold screenshots, so the poster has to
        // move on to the second.
        poster.start(map, std::array{home.write("a file", ""), home.path});
    }

    // Each tile gets a colour that tells where it lies.
    int drawTiles(PixelSize view, int most = 100) {
        int count = 0;
        // The count is tested first, so stopping early does not ask for another tile.
        for (std::optional<SDL_Rect> tile; count < most && (tile = poster.nextTile(view)); ++count) {
            surface.gpu.clear({Uint8(tile->x), Uint8(tile->y), 1, 255});
            poster.takeTile(*tile);
        }
        return count;
    }
    void awaitWriter() {
        // Clearing first keeps the line from the start from being taken for the result.
        for (messages.chatLines.clear(); messages.chatLines.empty(); poster.showNotes())
            std::this_thread::yield();
    }
};

TEST_F(PosterTest, TilesMakeOnePictureUnderTheNextFreeNumber) {
    // The unfinished 0042 counts as taken and the two-digit 99 does not, so the next number is
    // 0043.
    home.write("screenshots/BIGSHOT0041.png", "");
    home.write("screenshots/BIGSHOT0042.png.part", "");
    home.write("screenshots/BIGSHOT99.png", "");
    start();
    // A second start while one is running is ignored and adds no line.
    start();
    EXPECT_EQ(messages.chatLines.size(), 1U);
    EXPECT_EQ(lastLine(), "MAKING POSTER 250X100...");
    drawTiles({100, 80}, 2);
    // 250 by 100 in tiles of 90 by 80 takes 3 columns and 2 rows.
    EXPECT_EQ(drawTiles({90, 80}), 6) << "a smaller window starts it over";
    awaitWriter();
    EXPECT_EQ(messages.chatLines.front().text, "POSTER SAVED: BIGSHOT0043.png");

    Bytes expected;
    // Rebuilds each tile's colour from the pixel's place: x 200 gives 200 / 90 * 90 = 180, and row
    // 85 gives 80.
    for (int at = 0; at < 250 * 100; ++at)
        expected.insert(expected.end(), {Uint8(at % 250 / 90 * 90), Uint8(at / 250 / 80 * 80), 1});
    png::writeRgb(home.path / "expected.png", 250, 100, expected);
    EXPECT_TRUE(readFile(home.path / "screenshots/BIGSHOT0043.png") == readFile(home.path / "expected.png"));
}

TEST_F(PosterTest, SaysWhyItCannotBeSaved) {
    poster.start({250, 100}, std::array{home.write("a file", "")});
    EXPECT_EQ(lastLine(), "POSTER NOT SAVED: NO WRITABLE SCREENSHOTS FOLDER");
    // At three bytes a pixel this would take 12 terabytes.
    start({2'000'000, 2'000'000});
    EXPECT_EQ(lastLine(), "POSTER NOT SAVED: THE MAP IS TOO LARGE FOR MEMORY");

    start();
    // The folder vanishes after it was chosen, so the failure comes from the writer. The reason's
    // wording may vary, so only the beginning is checked.
    std::filesystem::remove_all(home.path / "screenshots");
    drawTiles({100, 80});
    awaitWriter();
    EXPECT_TRUE(lastLine().starts_with("POSTER NOT SAVED: ")) << lastLine();

    // 9999 is the last number with four digits.
    home.write("screenshots/BIGSHOT9999.png", "");
    start();
    EXPECT_EQ(lastLine(), "POSTER NOT SAVED: THE FOLDER IS FULL");
}

}  // namespace
}  // namespace vh::client
