/*
 * Plays through the in-game menu, the result banner, the replay bar and the benchmark, and checks
 * what the view, its requests and its panels hold afterwards. Where a Player is used, SDL events
 * go in through his hands and the match runs behind them; other tests call GameMenu or a label
 * function directly. A menu entry is clicked at the place rectOf gives, so a draw comes between
 * opening the menu and clicking in it.
 */
#include "client/flow/benchmark.h"
#include "client/flow/replay_player.h"
#include "client/panels/status_texts.h"
#include "tests/client/game/player.h"
#include "ui/options/options_screen.h"

#include <algorithm>
#include <chrono>
#include <memory>
#include <utility>
#include <vector>

namespace vh::test {
namespace {

using Entry = client::GameMenu::Entry;

// The first Escape is spent on dropping the selection, and only the second opens the menu. The
// repeat event of a key still held down must not close it again.
TEST(GameMenu, OpensWhenEscapeHasNothingElseToDoAndThenTakesAllInput) {
    Player p;
    client::Panels& panels = p.local.stage().panels;
    const std::int32_t tank = p.add("tartnk", 300, 400);
    p.select({tank});
    p.key(SDLK_ESCAPE);
    EXPECT_FALSE(panels.menu.isOpen());
    p.key(SDLK_ESCAPE);
    SDL_Event stillDown = keyDown(SDLK_ESCAPE);
    stillDown.key.repeat = 1;
    p.send(stillDown);
    ASSERT_TRUE(panels.menu.isOpen());

    // Ctrl+A must not reach the match while the menu is open. The same chord after Resume selects
    // units, which proves that the menu was what held it back.
    panels.drawModal(p.view.moment());
    p.key(SDLK_a, KMOD_LCTRL);
    EXPECT_TRUE(p.control.selection.empty());
    p.click(Player::at(panels.menu.rectOf(Entry::Resume)));
    p.key(SDLK_a, KMOD_LCTRL);
    EXPECT_FALSE(p.control.selection.empty());
}

TEST(GameMenu, LeadsOutToTheMainMenuIfThereIsOne) {
    Player p;
    client::Panels& panels = p.local.stage().panels;
    for (const Entry wayOut : {Entry::MainMenu, Entry::Quit}) {
        // A leave request left over from the first round would fail the second, which expects quit
        // alone.
        p.view.requests = {};
        p.view.viewer.hasMainMenu = wayOut == Entry::MainMenu;
        p.key(SDLK_ESCAPE);
        panels.drawModal(p.view.moment());
        p.click(Player::at(panels.menu.rectOf(wayOut)));
        EXPECT_EQ(p.view.requests.leave, wayOut == Entry::MainMenu);
        EXPECT_EQ(p.view.requests.quit, wayOut == Entry::Quit);
    }
}

// During a match the close event replaces the hotkeys screen with the menu and requests nothing.
// After the surrender the same event asks to leave at once.
TEST(GameMenu, OpensForTheWindowsCloseButtonUntilNothingIsAtStake) {
    Player p;
    client::Panels& panels = p.local.stage().panels;
    panels.settingsScreens.openHotkeys();
    SDL_Event close{};
    close.type = SDL_QUIT;
    p.send(close);
    EXPECT_TRUE(panels.menu.isOpen() && !panels.settingsScreens.isOpen());
    EXPECT_FALSE(p.view.requests.leave);
    p.view.driver.surrender();
    p.send(close);
    EXPECT_TRUE(p.view.requests.leave);
}

TEST(GameMenu, WhatCannotBeTakenBackTakesTwoClicksInOneVisit) {
    Surface surface(640, 480);
    client::GameMenu menu;
    // Opens, draws and releases the button over one entry. Calling open on a menu that is still
    // open must keep a first click remembered, or the second click could never confirm.
    const auto click = [&](Entry entry) {
        menu.open();
        menu.draw(surface.gpu, {640, 480}, {}, entry == Entry::MainMenu ? entry : Entry::Surrender);
        const WindowPoint at = Player::at(menu.rectOf(entry));
        return menu.input(mouseUp(at.x, at.y, SDL_BUTTON_LEFT, 1));
    };
    // An empty result means that the click only armed the entry. Resume ends the visit and forgets
    // this, so Surrender needs two fresh clicks afterwards.
    EXPECT_FALSE(click(Entry::Surrender));
    EXPECT_EQ(click(Entry::Resume), Entry::Resume);
    EXPECT_FALSE(click(Entry::Surrender));
    EXPECT_EQ(click(Entry::Surrender), Entry::Surrender);

    // Without a warning one click is enough to reach the main menu; setting a warning makes the
    // same entry ask twice.
    EXPECT_EQ(click(Entry::MainMenu), Entry::MainMenu);
    menu.warning = "LEAVE WILL CLOSE THE GAME FOR 2 PLAYERS.";
    EXPECT_FALSE(click(Entry::MainMenu));
    EXPECT_EQ(click(Entry::MainMenu), Entry::MainMenu);
}

TEST(GameMenu, GrowsWithTheInterfaceAsFarAsTheWindowHasRoom) {
    // The layout follows the window size passed to draw, not this tiny surface.
    Surface surface(8, 8);
    client::GameMenu menu;
    // The width is 280 times the scale while there is room, so scale 3 gives 840. Scale 2 would
    // need 560, but the height of the window caps it: 474 of 720 and 316 of 480 are the same
    // share, about 0.658.
    const struct {
        PixelSize window;
        float scale, width;
    } cases[] = {{{1280, 720}, 1, 280}, {{3840, 2160}, 3, 840}, {{1280, 720}, 2, 474}, {{640, 480}, 2, 316}};
    for (const auto& c : cases) {
        menu.draw(surface.gpu, c.window, {}, Entry::Quit, c.scale);
        const Rect first = menu.rectOf(Entry::Resume), last = menu.rectOf(Entry::Quit);
        EXPECT_NEAR(first.w, c.width, 2) << c.window.w;
        EXPECT_TRUE(first.y > 0 && last.bottom() < static_cast<float>(c.window.h)) << c.window.w;
    }
}

// There is no banner while the match runs. The same surrender then reads as a defeat to the
// player, and as a neutral ending once the viewer is a spectator.
TEST(ResultBanner, TellsAPlayerHisFateAndAWatcherTheWinner) {
    Player p;
    const auto title = [&] {
        const auto banner = client::resultBanner(p.local.stage().panels.links, p.view.moment());
        return banner ? banner->title : "";
    };
    EXPECT_EQ(title(), "");
    p.view.driver.surrender();
    EXPECT_EQ(title(), "DEFEAT");
    p.view.viewer.spectator = true;
    EXPECT_EQ(title(), "GAME OVER");
}

TEST(ReplayBar, SeeksWhereADragEndsAndAnswersButtonsAndKeys) {
    constexpr std::uint32_t length = 2000;
    Player p;
    client::GameView& v = p.view;
    v.viewer.replaying = true;
    // No tick is played here, so only their number matters.
    v.replay = std::make_unique<client::ReplayPlayer>(
        client::ReplayPlayer::Parts{v.driver, v.snapshots, v.viewer, v.messages},
        net::StoredBundles({}, std::vector<std::uint32_t>(length)), std::vector<net::ReplayCheck>());
    const client::ReplayBarRects rects(v.moment().layout);

    // The press has to land on the track to start the drag; after that the pointer may leave the
    // bar, and a place past its right end counts as the last tick.
    const WindowPoint middle = Player::at(rects.track);
    p.send(mouseDown(middle.x, middle.y, SDL_BUTTON_LEFT, 1));
    SDL_Event beyondTheEnd = mouseMove(rects.bar.right() + 5, 400);
    beyondTheEnd.motion.state = SDL_BUTTON_LMASK;
    p.send(beyondTheEnd);
    // Moving alone sets no target, so a drag causes one seek, at the release.
    EXPECT_FALSE(v.replay->seekTarget());
    p.send(mouseUp(rects.bar.right() + 5, 400, SDL_BUTTON_LEFT, 1));
    EXPECT_EQ(v.replay->seekTarget(), length);

    // No tick has been played, so the step back is counted from the pending target: 2000 - 900 =
    // 1100.
    p.click(Player::at(rects.back));
    EXPECT_EQ(v.replay->seekTarget(), length - 900);
    // The button and the key each raise the speed one step, which together reaches 4.
    p.click(Player::at(rects.faster));
    p.key(SDLK_EQUALS);
    EXPECT_EQ(v.viewer.speedMult(), 4);
    SDL_Event space = keyDown(SDLK_SPACE);
    p.send(space);
    // If the repeat counted as a second press, it would undo the pause.
    space.key.repeat = 1;
    p.send(space);
    EXPECT_TRUE(v.viewer.paused);
}

TEST(ReplayBar, SaysWhenTheMachineDoesNotKeepUp) {
    // The achieved speed is added only when it falls clearly short: 7.3 of 8 passes as 8X, while
    // 3.4 shows as 3X. Below 1 a decimal is kept, and 0.04 still shows as 0.1X. An achieved speed
    // of 0 adds nothing.
    const struct {
        float wanted, achieved;
        const char* label;
    } cases[] = {{8, 3.4f, "8X (3X)"},
                 {8, 7.3f, "8X"},
                 {0.5f, 0.26f, "0.5X (0.3X)"},
                 {1, 0.04f, "1X (0.1X)"},
                 {0.25f, 0, "0.25X"}};
    for (const auto& c : cases) EXPECT_EQ(client::replaySpeedLabel(c.wanted, c.achieved), c.label);
}

TEST(Benchmark, SamplesEveryTenSecondsAndOnceMoreWhenItIsStopped) {
    Player p;
    client::GameView& v = p.view;
    v.benchmark = std::make_unique<client::Benchmark>(3, "plainfield", v.messages.status, v.lent.gpu.budget);
    v.benchmark->baseline(v.lent.clock.ms());
    p.local.play(3);
    // One jump of 27 seconds makes the samples for 10 and 20 seconds fall due together. Escape
    // then stops the benchmark and adds the last one at 27.
    p.surface.clock.advance(std::chrono::seconds(27));
    p.local.play(1);
    p.key(SDLK_ESCAPE);

    std::vector<int> seconds;
    for (const client::BenchSample& sample : v.benchmark->samples()) seconds.push_back(sample.second);
    ASSERT_EQ(seconds, (std::vector{10, 20, 27}));
    const client::BenchSample& first = v.benchmark->samples().front();
    EXPECT_TRUE(first.client.cpuPercent);
    EXPECT_GT(first.client.memoryBytes, 0u);
    // The match runs locally, so there is no processor figure for a server.
    EXPECT_FALSE(first.server.cpuPercent);

    // A stopped benchmark holds the match still: playing three more ticks leaves the frame where
    // it was. It takes a second Escape to leave.
    const std::uint32_t tick = p.local.frame().tick;
    p.local.play(3);
    EXPECT_EQ(p.local.frame().tick, tick);
    EXPECT_FALSE(v.requests.leave);
    p.key(SDLK_ESCAPE);
    EXPECT_TRUE(v.requests.leave);
}

// Opens a screen of the in-game menu as a player does.
void choose(Player& p, Entry entry) {
    client::Panels& panels = p.local.stage().panels;
    // With units selected, Escape would drop them instead of opening the menu.
    p.control.selection.clear();
    p.key(SDLK_ESCAPE);
    panels.drawModal(p.view.moment());
    p.click(Player::at(panels.menu.rectOf(entry)));
    // The chosen screen is drawn once so that its rows have places before a test looks for them.
    panels.drawModal(p.view.moment());
}

TEST(GameMenu, TheHudFollowsItsOptionsAtOnceAndClicksStillLand) {
    Player p(openMatch(), {}, {1280, 1400});
    const std::int32_t tank = p.add("tartnk", 500, 480);
    const client::SettingsScreens& screens = p.local.stage().panels.settingsScreens;
    choose(p, Entry::Interface);
    ASSERT_TRUE(screens.options());
    const auto& rows = screens.options()->rows();
    const Rect slider = std::ranges::find(rows, "UI SCALE", &options::Control::label)->rect;
    // Row rectangles are in unscaled layout units, so the click is multiplied by the scale to
    // become a window point. Two thirds along this row stands for a scale of about 1.5.
    const float scale = screens.options()->layout().space.scale;
    p.click({(slider.x + slider.w * 2 / 3) * scale, (slider.y + slider.h / 2) * scale});
    p.key(SDLK_ESCAPE);
    EXPECT_FALSE(p.local.stage().panels.coversView());

    // The HUD is drawn at its new scale before the tank's window point is worked out, so the click
    // tests the new layout.
    p.wait();
    EXPECT_NEAR(p.view.prefs.uiScale, 1.5, 0.02);
    p.click(p.at(tank));
    EXPECT_EQ(p.control.selection, Ids{tank});
}

}  // namespace
}  // namespace vh::test
