/*
 * These tests check the parts that menus are made of: widgets drawn on a scaled canvas, the guard
 * against hasty presses, text entry and menu sounds. Drawing a widget also records its area and
 * action, and a later press is matched against those records, so a frame has to be drawn before
 * anything can be pressed.
 */
#include "ui/widgets/widgets.h"

#include "tests/support/ui/demo_screen.h"
#include "ui/text/text.h"
#include "ui/widgets/canvas.h"
#include "ui/widgets/menu_sounds.h"
#include "ui/widgets/press_guard.h"

#include <gtest/gtest.h>

namespace vh {
namespace {

using namespace test;

TEST(Widgets, APressMeetsWhatWasDrawn) {
    Surface surface(1920, 1200);
    std::string heard;
    Widgets widgets(surface.gpu, [&](const std::string& key, const std::string&) { heard += key + ' '; });
    const CanvasLayout layout = CanvasLayout::fitted(surface.size());
    drawCanvasGround(surface.gpu, layout);
    {
        // Within this block drawing is in canvas units. Its end restores the renderer, so the
        // pixels below are read in window coordinates.
        const OnCanvas canvas(surface.gpu, layout);
        widgets.beginFrame(layout.toCanvas({30, 90}));
        // The action empties the very list it was found in, so a press has to keep the action
        // alive while it runs.
        widgets.button({10, 10, 100, 30}, "Done", true, [&] { widgets.hots.clear(), heard += "done "; });
        widgets.button({10, 50, 100, 30}, "START", false, [&] { heard += "never "; });
        widgets.cycle({10, 90, 100, 30}, "Fog: grey", true,
                      [&](int step) { heard += std::to_string(step) + ' '; });
        widgets.field(130, 10, 200, "PASSWORD", "secret", 12, true, FieldText::Hidden);
        widgets.field(130, 60, 200, "NAME", "A game with a rather long name", 11);
        setUiFontStyle(UiFontStyle::Blocks);
        uiText(surface.gpu, "The quick brown fox, 0123456789 {|}~", 10, 140, 1.5F, pureWhite);
        setUiFontStyle(UiFontStyle::TrueType);
    }
    surface.show("widgets");
    EXPECT_EQ(surface.pixel(30, 90), (SDL_Color{90, 110, 150, 255}));
    widgets.hots.press(140, 30, SDL_BUTTON_LEFT);
    EXPECT_EQ(widgets.focus.field(), 12);
    // A right press steps the cycle by -1, after its sound. The disabled START gives neither sound
    // nor action, and Done is heard once.
    for (const float y : {60, 100, 20}) widgets.hots.press(20, y, SDL_BUTTON_RIGHT);
    for (const float y : {60, 40}) widgets.hots.press(110, y, SDL_BUTTON_LEFT);
    EXPECT_EQ(heard, "MULTI -1 SMLBUTTON done ");
}

TEST(PressGuard, ANewScreenTakesPressesOnlyOnceItHasBeenSeen) {
    PressGuard guard;
    EXPECT_TRUE(guard.stale(1, 1, 5000));
    guard.shown(1, 5000);
    // A press is refused until 300 ms after its screen was shown: 5299 is too early and 5300 is
    // not. One with 2 as its second argument is refused even at 9000, until one with 1 has been
    // accepted. Screen 2 was never shown, so nothing is accepted there.
    EXPECT_TRUE(guard.stale(1, 1, 5299));
    EXPECT_TRUE(guard.stale(1, 2, 9000));
    EXPECT_FALSE(guard.stale(1, 1, 5300));
    EXPECT_FALSE(guard.stale(1, 2, 5301));
    EXPECT_TRUE(guard.stale(2, 1, 9000));
}

TEST(TextEntry, KeepsToItsFilterAndErasesWholeCharacters) {
    std::string name, chat;
    // The exclamation mark is filtered out and takes up none of the three places, so the z still
    // fits and the q does not.
    editText(name, {TextFilter::Characters::FileName, 3}, typed("aB!zq"));
    EXPECT_EQ(name, "aBz");
    editText(chat, {}, typed("aä"));
    editText(chat, {}, keyDown(SDLK_BACKSPACE));
    EXPECT_EQ(chat, "a");
}

TEST(MenuSounds, ButtonsFindTheirSoundAndTheVolumesScaleIt) {
    DemoScreen screen(1, 1);
    MenuSfx sounds(screen.data, screen.settings.value);
    sounds.play(guisound::frontEnd("newgame", "arm"));
    EXPECT_FALSE(sounds.load(sounds.lastSound()).empty());
    // A name that merely begins like a known button finds no sound.
    EXPECT_EQ(guisound::frontEnd("NEWGAME", "ARMY"), "");
    screen.settings.value.masterVol = 128;
    // The samples are unsigned bytes around a middle of 128, and only the distance from it is
    // scaled, here by about 0.39: 255 becomes 128 + 49, 0 becomes 128 - 50, and 228 becomes 128 +
    // 39.
    EXPECT_EQ(atMenuVolume(Bytes{255, 0, 228}, screen.settings.value), (Bytes{177, 78, 167}));
}

}  // namespace
}  // namespace vh
