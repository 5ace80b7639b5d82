#include "tests/support/ui/demo_screen.h"
#include "ui/screens/briefing_screen.h"
#include "ui/screens/campaign_screen.h"
#include "ui/screens/load_screen.h"
#include "ui/screens/result_screen.h"

#include <gtest/gtest.h>

namespace vh {
namespace {

using namespace test;

TEST(LoadScreen, ReportsEachNewPercentageOnceAndNeedsNoArt) {
    Surface surface(64, 48);
    LoadScreen screen(surface.gpu, dataSet({}), surface.clock, "Nowhere");
    std::vector<int> reported;
    screen.onProgress = [&](int percent) { reported.push_back(percent); };
    screen.setPart(LoadPart::Textures, 3);
    screen.setPart(LoadPart::Terrain, 2);
    for (const LoadPart part : {LoadPart::Textures, LoadPart::Terrain, LoadPart::Units})
        screen.setPart(part, 150);
    screen.useLobbyParts(true);
    EXPECT_EQ(reported, (std::vector{0, 17, 33, 50, 33, 16, 0}));
}

TEST(LoadScreen, ShowsHowFarEverybodyIs) {
    DemoScreen surface(1280, 960);
    surface.gpu.art.smoothArt = true;
    LoadScreen screen(surface.gpu, surface.data, surface.clock, "Alder Brook");
    screen.setPlayers({"Ada", "", "", "Brock", "COMPUTER"}, 0, true);
    screen.setSlotPercent(4, 100);
    screen.setSlotPercent(3, 60);
    screen.setSlotPercent(3, 40);
    screen.setSlotPercent(10, 100);
    screen.setPartQuiet(LoadPart::Textures, 100);
    screen.setPart(LoadPart::Terrain, 50);
    surface.show("loading");
    EXPECT_EQ(screen.statusLine(), "Waiting for other players.  1 player ready");
    const SDL_Color done{72, 150, 86, 255}, working{246, 124, 70, 255};
    EXPECT_EQ(surface.count(done, {22, 868, 408, 1}), 2 * 51) << "the local player's own 25 percent";
    EXPECT_EQ(surface.count(done, {434, 868, 408, 1}), 2 * 122);
    EXPECT_GT(surface.count(working, {410, 374, 350, 1}), 100);
    EXPECT_EQ(surface.count(working, {760, 374, 350, 1}), 0);
}

TEST(LoadScreen, TheHostRemovesWhoStillLoads) {
    DemoScreen surface(1280, 720);
    LoadScreen screen(surface.gpu, surface.data, surface.clock, "Alder Brook");
    screen.setPlayers({"Ada", "Brock", "", "Cyd", "Dot"}, 0, true);
    screen.setSlotPercent(1, 100);
    std::vector<int> removed;
    const auto pressAll = [&] {
        screen.draw();
        for (const int x : {11, 166, 321, 476}) screen.press(mouseDown(160 + x * 3 / 2 + 30, 670).button);
        return std::exchange(removed, {});
    };
    EXPECT_EQ(pressAll(), std::vector<int>()) << "a guest";
    screen.onKick = [&](int slot) { removed.push_back(slot); };
    EXPECT_EQ(pressAll(), (std::vector{3, 4}));
    surface.show("loading-kick");
    screen.removePlayer(3);
    EXPECT_EQ(pressAll(), std::vector{4}) << "he stays at his place";
}

TEST(ResultScreen, ThePlainLookOffersWhatTheOutcomeAllows) {
    using enum ResultChoice;
    Surface surface(640, 480);
    SettingsStore settings;
    const hpi::Vfs nothing;
    const SDL_Event go = mouseDown(500, 430);
    const struct {
        ResultScreen::Content content;
        SDL_Event event;
        std::optional<ResultChoice> choice;
    } cases[] = {{{}, go, {}},
                 {{}, keyDown(SDLK_RETURN), Retry},
                 {{.note = "Mission 1"}, go, Retry},
                 {{.victory = true}, go, {}},
                 {{.victory = true, .nextMission = true}, go, NextMission},
                 {{.offer = NewGame}, go, NewGame},
                 {{.offer = NewGame}, mouseDown(400, 430), Title},
                 {{.offer = NewGame}, keyDown(SDLK_ESCAPE), Title}};
    for (const auto& [content, event, choice] : cases)
        EXPECT_EQ(ResultScreen({surface.gpu, nothing, settings, surface.clock}, content)
                      .input(event, surface.size()),
                  choice);
}

TEST(ResultScreen, FiguresCountUpToTheirShareOfTheColumn) {
    DemoScreen surface(1280, 960);
    surface.gpu.art.smoothArt = true;
    const ResultStats stats{{{"Ada", 0, 1200, 7, 3, 48200, 5100, 900, 0},
                             {"Brock", 1, INT32_MAX, 3, 7, 31000, 7300, 12000, 40},
                             {"Cy", 2, -5}},
                            "Ada wins",
                            ""};
    ResultScreen screen({surface.gpu, surface.data, surface.settings, surface.clock},
                        {.victory = true, .stats = stats, .offer = ResultChoice::NewGame});
    const auto bar = [&](int column, int row) {
        return surface.count({171, 23, 0, 255}, Rect(2 * (114 + 74 * column), 2 * (95 + 20 * row), 126, 1)) /
               2;
    };
    screen.draw(surface.size(), {});
    EXPECT_EQ(bar(0, 0), 0);
    surface.clock.advance(std::chrono::seconds(2));
    screen.draw(surface.size(), {});
    surface.show("result");
    EXPECT_EQ(bar(0, 0), 44);
    EXPECT_EQ(bar(6, 1), 63);
    EXPECT_EQ(screen.input(keyDown(SDLK_RETURN), surface.size()), ResultChoice::Title)
        << "the classic look offers nothing else";
}

TEST(ResultScreen, NamesStandOutOnThePlatesOfAllPlayers) {
    DemoScreen surface(1280, 960);
    ResultStats stats;
    for (int colour = 0; colour < 10; ++colour)
        stats.players.push_back({.name = "Maximiliana of the Upper Lock", .colour = colour});
    ResultScreen screen({surface.gpu, surface.data, surface.settings, surface.clock}, {.stats = stats});
    screen.draw(surface.size(), {});
    surface.show("result-names");
    constexpr SDL_Color darkInk{24, 20, 12, 255};
    for (int row = 0; row < 10; ++row) {
        const bool pale = row == 2 || row == 6 || row == 8 || row == 9;  // white, yellow, light blue, tan
        EXPECT_EQ(surface.count(darkInk, Rect(32, 2 * (93 + 20 * row), 182, 40)) > 10, pale) << row;
    }
}

TEST(BriefingScreen, StaysUntilItIsDismissedOrTheConnectionIsGone) {
    DemoScreen surface;
    int polls = 0;
    EXPECT_FALSE(BriefingScreen::run({surface.gpu, surface.data, surface.settings, surface.clock},
                                     {2, "The Upper Lock", "These mods are always on: none."},
                                     [&] { return ++polls < 3; }));
    surface.show("paused");
    EXPECT_GT(surface.countOther(opaqueBlack, {200, 150, 400, 150}), 300);
    BriefingScreen page({});
    EXPECT_FALSE(page.input(keyDown(SDLK_PAGEDOWN)));
    EXPECT_TRUE(page.input(keyDown(SDLK_SPACE)));
}

TEST(CampaignScreen, ListsScrollAndADoubleClickStartsAMission) {
    std::string text = "[HEADER]{campaignside= all ;}";
    for (int i = 0; i < 9; ++i)
        text += "[MISSION" + std::to_string(i) + "]{missionfile=m" + std::to_string(i) + ".ota;}";
    const hpi::Vfs data = dataSet({{"camps/long.tdf", text}});
    Surface surface(640, 480);
    Settings settings;
    settings.campaignDone["long"] = {0, 1, 2, 3, 4, 5, 6, 40};
    CampaignScreen screen(surface.gpu, data, settings, 5, {});
    screen.render(surface.size());
    EXPECT_EQ(screen.pickedMission(), 7) << "the first one not yet won, in the last of six rows";
    EXPECT_FALSE(screen.input(mouseDown(50, 390), surface.size()));
    EXPECT_EQ(screen.pickedMission(), 2);
    screen.input(wheel(9), surface.size());
    screen.setDifficulty(7);
    EXPECT_TRUE(screen.input(mouseDown(50, 400, SDL_BUTTON_LEFT, 2), surface.size()));
    EXPECT_EQ(screen.pickedStem(), "m1.ota:2");
    EXPECT_EQ(screen.pickedCampaign(), "vh:long");
}

}  // namespace
}  // namespace vh
