/*
 * These tests check how text is measured, shortened, wrapped and drawn, and how mouse cursors are
 * loaded and placed. Measuring is compared with exact widths, or with the width of the same text
 * in another encoding. Drawing is checked by comparing whole surfaces that should come out alike
 * by two different ways.
 */
#include "ui/text/text.h"

#include "tests/support/ui/demo_screen.h"
#include "ui/text/cursor_set.h"

#include <gtest/gtest.h>

namespace vh {
namespace {

using namespace test;
using Lines = std::vector<std::string>;

// The font style is shared by the whole process. The destructor puts TrueType back even if a test
// ends early, so the tests after it measure with the usual font.
struct BlockFont {
    BlockFont() { setUiFontStyle(UiFontStyle::Blocks); }
    ~BlockFont() { setUiFontStyle(UiFontStyle::TrueType); }
};

TEST(Text, MeasuresByTheFontsOwnAdvances) {
    EXPECT_NEAR(uiTextWidth("KICK", 2), 43.24, 0.01);
    EXPECT_NEAR(uiTextDescent(1), 2.404, 0.001);
    EXPECT_EQ(uiTextInkDescent("HE", 2), 0);
}

TEST(Text, ShowsTheLettersOfWindowsInOldTexts) {
    // No two of these are equally wide.
    EXPECT_EQ(uiTextWidth("\xC6(\n", 1), uiTextWidth("Æ( ", 1));
    // Bytes that are not valid UTF-8 are read as Windows-1252, where 0x85 is the ellipsis and 0xEC
    // is ì.
    EXPECT_EQ(uiTextWidth("\x85\xEC", 1), uiTextWidth("…ì", 1));
    EXPECT_EQ(uiTextWidth("æ\xE6", 1), uiTextWidth("ææ", 1)) << "a line may have texts of both kinds";
}

TEST(Text, ShortensAndWrapsBetweenWholeCharacters) {
    const BlockFont sixWide;
    // At 6 pixels a character, 30 pixels hold five: two letters and three dots. 17 pixels hold
    // only two, too few for the dots, so the result is empty with dots and two letters without.
    EXPECT_EQ(uiTextFit("ääääää", 1, 30, true), "ää...");
    EXPECT_EQ(uiTextFit("ääääää", 1, 17, true), "");
    EXPECT_EQ(uiTextFit("ääääää", 1, 17, false), "ää");
    EXPECT_EQ(uiTextFitStart("abcdeä", 1, 30), "...eä");
    // 24 pixels hold four characters. The spaces at a break vanish, an empty line stays, and a
    // word that is too long is cut after its fourth character.
    EXPECT_EQ(uiTextWrap("ab c   def\n\näääääää", 1, 24), (Lines{"ab c", "def", "", "ääää", "äää"}));
    // Even without any width each line takes one character, so wrapping comes to an end.
    EXPECT_EQ(uiTextWrap("ab", 1, 0), (Lines{"a", "b"}));
    EXPECT_EQ(uiTextWrap("", 1, 24), Lines{""});
}

TEST(Text, IsAsSharpOnAScaledRendererAsAtFullSize) {
    Surface large(300, 80), scaled(300, 80);
    // Position and size are three times those of the scaled text. Equal pixels show that the
    // glyphs are made for the final size and not enlarged from small ones.
    uiText(large.gpu, "Hamburg", 12, 12, 6, pureWhite);
    SDL_RenderSetScale(scaled.gpu.renderer(), 3, 3);
    uiText(scaled.gpu, "Hamburg", 4, 4, 2, pureWhite);
    EXPECT_EQ(large.pixels(), scaled.pixels());
    EXPECT_EQ(large.count(pureWhite, {19, 0, 1, 80}), 42) << "the stem of the H";
}

TEST(Text, AFullAtlasStartsAnewWithoutHarm) {
    Surface fresh(900, 130), worn(900, 130);
    // About forty sizes fill the glyph atlas of the worn surface, while the fresh one gives up its
    // glyphs after each size. Both have to show the same picture throughout.
    for (float size = 12; size < 18; size += 0.15F) {
        for (Surface* surface : {&fresh, &worn}) {
            surface->gpu.clear(opaqueBlack);
            uiText(surface->gpu, "WMQ@%&#B", 0, 2, size, pureWhite);
        }
        ASSERT_EQ(fresh.pixels(), worn.pixels()) << size;
        releaseUiTextGlyphs(fresh.gpu);
    }
}

TEST(Cursors, TheDemoHasAllAndTheirHotSpotIsAtThePointer) {
    DemoScreen screen(1100, 60);
    screen.gpu.clear({70, 90, 60, 255});
    CursorSet cursors;
    ASSERT_TRUE(cursors.load(screen.gpu, screen.data));
    for (std::size_t kind = 0; kind < cursorCount; ++kind) {
        EXPECT_TRUE(cursors.has(CursorId(kind))) << kind;
        // The first cursor is placed at (20, 10), and its white tip has to be found on just that
        // pixel below. The others stand 52 pixels apart.
        cursors.drawFrame(screen.gpu, CursorId(kind), 0, 20 + 52 * kind, kind == 0 ? 10 : 30, 2);
    }
    screen.show("cursors");
    EXPECT_EQ(screen.pixel(20, 10), pureWhite);
    EXPECT_FALSE(cursors.load(screen.gpu, dataSet({{"anims/cursors.gaf", "broken"}})));
    // Who packs a game anew may call the file anything.
    const Bytes art = screen.data.read("anims/cursors.gaf");
    // A broken file that also looks like a cursor file must not end the search, and upper or lower
    // case in the name makes no difference.
    EXPECT_TRUE(
        cursors.load(screen.gpu, dataSet({{"anims/cursor old.gaf", "broken"}, {"anims/Pointers.GAF", art}})));
}

TEST(Cursors, TheSystemsPictureHoldsItsHotSpot) {
    const gaf::Frame frame{
        .width = 1, .height = 1, .xOffset = -1, .yOffset = 1, .pixels = {200, 200, 200, 255}};
    const video::CursorImage image =
        cursorImage(frame, 3, {255, 0, 255, 255}, {.smoothArt = true, .cursorFactor = 4});
    // At scale 3 the single pixel becomes 3 by 3. Its offsets put the hot spot 3 pixels left of
    // the picture and 3 below its top, which is outside it, so the image grows to 6 by 6 to hold
    // both.
    EXPECT_EQ((std::array{image.width, image.height, image.hotX, image.hotY}), (std::array{6, 6, 0, 3}));
    // Bytes 8 to 15 are the third and fourth pixels of the top row: the last empty one beside the
    // hot spot, then the first of the picture, whose green the tint has removed.
    EXPECT_EQ(Bytes(&image.rgba[8], &image.rgba[16]), (Bytes{0, 0, 0, 0, 200, 0, 200, 255}));
}

}  // namespace
}  // namespace vh
