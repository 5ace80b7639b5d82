#include "tests/support/temp_folder.h"
#include "tests/support/ui/surface.h"
#include "ui/options/hotkeys_screen.h"
#include "ui/options/look.h"
#include "ui/options/options_screen.h"
#include "ui/settings/settings_store.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <optional>
#include <string>

namespace vh::test {
namespace {

using options::Control;
using Kind = Control::Kind;

// A screen over settings that have a file, and a hand that works it.
template <class Screen>
struct Hand {
    Settings afterRestart() const { return SettingsStore(store.path()).value; }

    bool send(const SDL_Event& event) { return screen->input(event, surface.size()); }
    void click(float x, float y, Uint8 button = SDL_BUTTON_LEFT) {
        const float scale = screen->layout().space.scale;
        send(mouseDown(x * scale, y * scale, button));
        send(mouseUp(x * scale, y * scale, button));
    }
    void click(Rect area, Uint8 button = SDL_BUTTON_LEFT) {
        click(area.x + area.w / 2, area.y + area.h / 2, button);
    }
    void scrollTo(const Rect& row) {
        const Rect& list = screen->layout().list;
        for (int turn = 0; turn < 100; ++turn) {
            send(mouseMove(0, 0));
            if (row.y >= list.y && row.bottom() <= list.bottom() + 1) return;
            send(wheel(row.y < list.y ? 1 : -1));
        }
        FAIL() << "the wheel does not reach the row";
    }
    void restoreDefaults() {
        click(screen->layout().defaultsButton);
        screen->render(surface.size());
        send(keyDown(SDLK_RETURN));
    }

    Surface surface{960, 540};
    TempFolder home;
    SettingsStore store{home.path / "settings.ini"};
    std::optional<Screen> screen;
};

struct Options : Hand<OptionsScreen> {
    explicit Options(OptionsSetup setup) { screen.emplace(surface.gpu, store, std::move(setup)); }

    // Gives the row another value. Returns false when it has none to give.
    bool change(const Control& row) {
        scrollTo(row.rect);
        const Rect box = row.box();
        if (row.kind == Kind::Toggle) {
            click(box);
        } else if (row.kind == Kind::Slider) {
            const float share = row.get() > (row.lo + row.hi) / 2 ? 0.25f : 0.75f;
            click(row.rect.x + share * row.rect.w, box.y);
        } else if (row.kind == Kind::Choice && row.choices().size() > 1) {
            const int other = row.get() == 0 ? 1 : 0;
            options::ChoiceList list(row);
            list.place(screen->layout());
            SDL_FPoint point{box.x + box.w / 2, 0};
            while (list.entryAt(point) != other && point.y < screen->layout().space.h) ++point.y;
            click(box);
            click(point.x, point.y + 2);
        } else {
            return false;
        }
        return true;
    }
};

class EveryPage : public testing::TestWithParam<OptionsPage> {};

TEST_P(EveryPage, EachRowActsOutlastsARestartAndGoesBackWithDefaults) {
    int applied = 0;
    Options o({.page = GetParam(), .changed = [&] { ++applied; }, .channels = 6});
    const Settings fresh = o.store.value;
    // Rows are switched off by others, so each one is tried from these three starts.
    Settings talking = fresh, unsynced = fresh;
    talking.voiceEnabled = unsynced.voiceEnabled = talking.voiceActivation = true;
    unsynced.vsync = false;
    unsynced.hiddenUnits = hiddenunits::fade;

    for (std::size_t i = 0; i < o.screen->rows().size(); ++i) {
        // Another sound device replaces all rows.
        const auto row = [&]() -> const Control& { return o.screen->rows()[i]; };
        SCOPED_TRACE(row().label);
        for (const Settings& start : {fresh, talking, unsynced}) {
            o.store.value = start;
            applied = 0;
            const bool enabled = row().isEnabled();
            if (!o.change(row())) break;
            ASSERT_EQ(o.store.value != start, enabled);
            ASSERT_EQ(applied > 0, enabled);
            if (!enabled) continue;
            const float chosen = row().get();
            o.store.value = o.afterRestart();
            EXPECT_NEAR(row().get(), chosen, 0.01);
            if (start != fresh) break;
            o.restoreDefaults();
            EXPECT_TRUE(o.afterRestart() == fresh);
            break;
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Options, EveryPage,
                         testing::Values(OptionsPage::Graphics, OptionsPage::Interface, OptionsPage::Game,
                                         OptionsPage::Voice, OptionsPage::Audio));

const Control& rowOf(const Options& o, Kind kind) {
    return *std::ranges::find(o.screen->rows(), kind, &Control::kind);
}

TEST(OptionsLook, AClippedBoxKeepsAllItsEdges) {
    Surface surface(300, 300);
    const look::InSpace scaled(surface.gpu, {1.5F, 200, 200});
    const Rect box{11, 21, 101, 51};  // Its corners lie in the middle of pixels.
    constexpr SDL_Color edge{200, 100, 50, 255};
    const auto edgePixels = [&](bool clipped) {
        surface.gpu.clear({0, 0, 0, 255});
        std::optional<look::Clipped> clip;
        if (clipped) clip.emplace(surface.gpu, box);
        look::drawBox(surface.gpu, box, {{}, edge});
        return surface.count(edge);
    };
    EXPECT_EQ(edgePixels(true), edgePixels(false));
}

TEST(Options, ANameIsKeptWholeEvenWhenTheScreenEndsWhileItIsTyped) {
    Options o({.page = OptionsPage::Game});
    o.send(mouseMove(0, 0));
    o.click(rowOf(o, Kind::PlayerName).box());
    o.send(typed("x"));
    for (int letter = 0; letter < 20; ++letter) o.send(typed("ö"));
    o.screen.reset();
    EXPECT_EQ(o.afterRestart().playerName, "xööööööööööööööö");
}

TEST(Options, ADragActsAtEveryStepAndIsSavedWhenItEnds) {
    Options o({.page = OptionsPage::Audio, .channels = 2});
    o.send(mouseMove(0, 0));
    const Rect master = rowOf(o, Kind::Slider).rect;
    const float scale = o.screen->layout().space.scale;
    o.send(mouseDown((master.x + master.w / 2) * scale, (master.y + 5) * scale));
    SDL_Event offTheWindow = mouseMove(-50, 0);
    offTheWindow.motion.state = SDL_BUTTON_LMASK;
    o.send(offTheWindow);
    EXPECT_EQ(o.store.value.masterVol, 0);
    EXPECT_NE(o.afterRestart().masterVol, 0);
    o.send(mouseUp(-50, 0));
    EXPECT_EQ(o.afterRestart().masterVol, 0);
}

struct Keys : Hand<HotkeysScreen> {
    Keys() { screen.emplace(surface.gpu, store); }

    void clickRow(Act act, Uint8 button = SDL_BUTTON_LEFT) {
        const Rect& row = std::ranges::find(screen->rows(), act, &HotkeysScreen::Row::act)->rect;
        scrollTo(row);
        click(row, button);
    }
    std::string saved(Act act) const { return chordName(effectiveChord(afterRestart().hotkeys, act)); }
};

TEST(Hotkeys, AChordIsTakenFromTheActionThatHadItAndDefaultsGiveAllBack) {
    Keys keys;
    const std::string attack = keys.saved(Act::Attack), unbound = chordName({});
    keys.clickRow(Act::Move);
    keys.send(keyDown(SDLK_LCTRL, KMOD_LCTRL));
    keys.send(keyDown(SDLK_a));
    EXPECT_EQ(keys.saved(Act::Move), attack);
    EXPECT_EQ(keys.saved(Act::Attack), unbound);
    keys.clickRow(Act::Poster, SDL_BUTTON_RIGHT);
    EXPECT_EQ(keys.saved(Act::Poster), unbound);
    keys.restoreDefaults();
    EXPECT_TRUE(keys.afterRestart().hotkeys.empty());
}

TEST(Hotkeys, PushToTalkRefusesAKeyOfTheGameAndEscapeFirstEndsOnlyTheCapture) {
    Keys keys;
    keys.clickRow(Act::PushToTalk);
    keys.send(keyDown(SDLK_5));
    EXPECT_TRUE(hotkeyCaptureActive);
    EXPECT_FALSE(keys.send(keyDown(SDLK_ESCAPE)));
    EXPECT_TRUE(keys.store.value.hotkeys.empty());
    EXPECT_TRUE(keys.send(keyDown(SDLK_ESCAPE)));
}

TEST(Hotkeys, AnOrderCannotTakeTheKeyOfASquadButTheFullscreenKeyIsHeardBeforeIt) {
    Keys keys;
    const std::string repair = keys.saved(Act::Repair);
    keys.clickRow(Act::Repair);
    keys.send(keyDown(SDLK_1, KMOD_LALT));
    EXPECT_TRUE(hotkeyCaptureActive);
    EXPECT_EQ(keys.saved(Act::Repair), repair);
    keys.clickRow(Act::Fullscreen);
    keys.send(keyDown(SDLK_RETURN, KMOD_LALT));
    EXPECT_EQ(keys.saved(Act::Fullscreen), "Alt+Return");
}

}  // namespace
}  // namespace vh::test
