/*
 * These tests walk through the title screens with mouse and keyboard and check the page shown, the
 * result handed back and the setup, campaign or address left behind. Player holds a Visit, which
 * refers to that data, and the Pages built on it; an event goes to Pages, which either changes
 * page by itself or returns a TitleResult for the caller to act on. Some tests replace Pages to
 * enter at another page with new data. Others call the rules below the screens directly, such as
 * the skirmish refusals, the side that plays a mission and the layout of a briefing.
 */
#include "tests/support/ui/demo_screen.h"
#include "ui/title/briefing_text.h"
#include "ui/title/front_end.h"
#include "ui/title/pages.h"

#include <SDL.h>
#include <gtest/gtest.h>

namespace vh::title {
namespace {

using namespace test;
using Controller = SkirmishSetup::Controller;

// A player at the title screen, with a mouse.
struct Player : DemoScreen {
    // The pages are built last, once the members that the visit refers to exist and smooth art is
    // switched on.
    explicit Player(TitlePage first, PixelSize window = {960, 540}) : DemoScreen(window.w, window.h) {
        gpu.art.smoothArt = true;
        pages.emplace(visit, first);
    }

    std::optional<TitleResult> send(const SDL_Event& event) { return pages->input(event, size()); }
    // Takes a point in the units of the screen's layout and turns it into window coordinates. If
    // the press already gives a result, the release is not sent.
    std::optional<TitleResult> clickAt(float x, float y, Uint8 button = SDL_BUTTON_LEFT) {
        const Rect at = GuiLayout::fitted(size()).toWindow({x, y, 0, 0});
        if (const auto result = send(mouseDown(at.x, at.y, button))) return result;
        return send(mouseUp(at.x, at.y, button));
    }
    // A name that the current page lacks throws at value(), so the test fails there instead of
    // clicking somewhere else.
    std::optional<TitleResult> click(const char* gadget, Uint8 button = SDL_BUTTON_LEFT) {
        const SDL_FPoint centre = view().gadgetCentre(gadget).value();
        return clickAt(centre.x, centre.y, button);
    }
    VhGuiView& view() { return pages->page().front(); }
    // Draws one frame and shows it under a name that ends in the window's width. That keeps the
    // "main" of a window 1920 wide apart from that of one 960 wide.
    void look(const std::string& name, Held held = {}) {
        gpu.clear(opaqueBlack);
        pages->page().draw(size(), held);
        show(name + "-" + std::to_string(size().w));
    }

    SkirmishSetup setup;
    VhCampaign campaign;
    std::string address;
    // It has to stand after the setup, campaign and address it refers to, and before the pages
    // that use it. Tests change those members directly, and the pages see it.
    Visit visit{{gpu, data, settings, clock}, setup, campaign, address};
    std::optional<Pages> pages;
};

TEST(TitleScreen, TheMainMenuLeadsEverywhere) {
    Player player(TitlePage::MainMenu, {1920, 1200});
    player.look("main");
    // These buttons only return a result and leave the menu in place, so one player can click them
    // all in turn.
    for (const auto& [gadget, result] : {std::pair{"SINGLE", TitleResult::SinglePlay},
                                         {"MULTI", TitleResult::Multiplayer},
                                         {"OPTIONS", TitleResult::Options},
                                         {"INTRO", TitleResult::Intro},
                                         {"EXIT", TitleResult::Quit}})
        EXPECT_EQ(player.click(gadget), result) << gadget;
    EXPECT_EQ(player.view().text("SINGLE"), "SKIRMISH");
    // Moving to another page within the title screens gives no result; only the page shown
    // changes.
    EXPECT_FALSE(player.send(keyDown(SDLK_c)));
    EXPECT_EQ(player.pages->shown(), TitlePage::CampaignSelect);
    player.look("picker");
    player.send(keyDown(SDLK_ESCAPE));
    EXPECT_EQ(player.pages->shown(), TitlePage::MainMenu);
}

TEST(TitleScreen, TheHiddenTitleComesWithCtrlAndGoesWithout) {
    Player player(TitlePage::MainMenu);
    player.look("main");
    const Bytes plain = player.pixels();
    for (const bool ctrl : {true, false}) {
        // The picture is compared once, after five frames and half a second, so the title may take
        // that long to come or go.
        for (int frame = 0; frame < 5; ++frame) {
            player.clock.advance(std::chrono::milliseconds(100));
            player.look(ctrl ? "hidden-title" : "main", {.ctrl = ctrl});
        }
        EXPECT_EQ(player.pixels() != plain, ctrl);
    }
}

TEST(TitleScreen, ASkirmishIsSetUpByMouseAlone) {
    Player player(TitlePage::SinglePlayer);
    player.look("single");
    player.click("SKIRMISH");
    player.click("Mapping");
    player.click("Difficulty", SDL_BUTTON_RIGHT);
    EXPECT_EQ(player.view().text("Difficulty"), "Easy");
    player.clickAt(300, 85);   // the player's metal
    player.clickAt(300, 125);  // that of an open slot
    player.clickAt(60, 125);   // which becomes a second computer
    // The player and two computers are three, one more than the map seats. The start gives no
    // result, and the reason is left in the notice.
    EXPECT_FALSE(player.click("START"));
    EXPECT_EQ(player.visit.notice, "This map has seats for 2 players.");
    player.look("skirmish");

    player.click("SELECTMAP");
    const Rect list = player.view().rectOf(*player.view().screen.find("MAPNAMES"));
    player.clickAt(list.x + 9, list.y + 20);
    EXPECT_NE(player.view().text("DESCRIPTION").find("For 8 or 10 players"), std::string::npos);
    player.look("maps");
    player.click("LOAD");
    // Slot rows are 20 units apart from 85 on. Rows 3 to 9 add seven computers to the three
    // players already there, which makes ten.
    for (int row = 3; row < 10; ++row)
        player.clickAt(60, 85 + 20 * row);  // only the map's largest schema seats ten
    EXPECT_EQ(player.click("START"), TitleResult::StartSkirmish);
    EXPECT_EQ(player.setup.mapName, player.view().text("MapName"));
    EXPECT_TRUE(player.setup.mapping);
    // Both metal fields were clicked once. The player's ends at 2500, while that of the slot which
    // was still open ends at 1000.
    EXPECT_EQ(player.setup.slots[0].metal, 2500);
    EXPECT_EQ(player.setup.slots[2].metal, 1000);
    EXPECT_EQ(player.setup.slots[2].controller, Controller::Computer);
}

TEST(SkirmishSetup, RefusesWhatCannotBePlayed) {
    constexpr Controller human = Controller::Player, computer = Controller::Computer;
    // The third value of a slot is its colour and the fourth its team. An open slot does not
    // count: in the fifth case it has the same default colour as the player and is still accepted.
    // In the last case the computers share team 0, but the player, given no team, is not on it.
    const struct {
        std::vector<SkirmishSetup::Slot> slots;
        std::string_view refusal;
    } cases[] = {{{{human}}, "A skirmish needs one Player and at least one Computer."},
                 {{{human}, {human, 0, 1}, {computer, 0, 2}},
                  "A skirmish needs one Player and at least one Computer."},
                 {{{human, 0, 0, 0}, {computer, 0, 1, 0}}, "Everyone is on the same team."},
                 {{{human, 0, 3}, {computer, 0, 3}}, "Two players have the same colour."},
                 {{{human}, {Controller::Open}, {computer, 0, 1}}, ""},
                 {{{human}, {computer, 0, 1, 0}, {computer, 0, 2, 0}}, ""}};
    for (const auto& [slots, refusal] : cases)
        EXPECT_EQ(skirmishRefusal({.mapName = "m", .slots = slots}, 4), refusal);
    EXPECT_EQ(skirmishRefusal({}, 4), "Select a map first.");
}

TEST(TitleScreen, AnAddressIsTypedAndRemembered) {
    Player player(TitlePage::Connection);
    // Set after the pages were built, and still the text that the address page starts from.
    // Backspace makes it "ol", and the typed text is added without its tab, which gives "olive:9".
    player.address = "old";
    player.visit.notice = "The server did not answer.";
    player.look("connection");
    player.click("SELECT");
    player.send(keyDown(SDLK_BACKSPACE));
    player.send(typed("ive\t:9"));
    player.look("address");
    EXPECT_EQ(player.send(keyDown(SDLK_RETURN)), TitleResult::Connect);
    EXPECT_EQ(player.address, "olive:9");
}

TEST(TitleScreen, ACampaignGoesFromThePickerThroughBriefingsToItsEnd) {
    Player player(TitlePage::CampaignSelect);
    // The first mission, number 0, counts as done, so the picker goes on with the second. The
    // campaign's name is a key in lower case here.
    player.settings.value.campaignDone["scree campaign"] = {0};
    player.click("Core");
    player.click("Difficulty");
    player.look("picker");
    player.click("START");
    player.clock.advance(std::chrono::seconds(3));
    player.look("briefing");
    EXPECT_EQ(player.click("START"), TitleResult::PlayMission);
    // The number after the colon follows the difficulty: one click on it gives 2, where the new
    // campaign below, started without such a click, has 1.
    EXPECT_EQ(player.campaign.spec(), "scree02.ota:2");
    EXPECT_EQ(player.campaign.mapName(), "scree02");

    // There is one letter for each mission, W for won and L for lost. The second is the loss, and
    // the list marks and selects it.
    player.campaign.outcomes = "WL";
    player.pages.emplace(player.visit, TitlePage::MissionEnd);
    player.look("lost");
    EXPECT_EQ(player.view().stc("Missions")->items[1], "Lost  Undermined");
    EXPECT_EQ(player.view().selection("Missions"), 1);

    player.visit.missionWon = true;
    player.visit.scores = {{.name = "Ada", .kills = 7}};
    // The end page is built anew, now for a mission that was won and with a score to show.
    player.pages.emplace(player.visit, TitlePage::MissionEnd);
    player.clock.advance(std::chrono::seconds(2));
    player.look("complete");
    EXPECT_GT(player.count({171, 23, 0, 255}, GuiLayout::fitted(player.size()).toWindow({114, 97, 63, 4})), 0)
        << "the picture has headings for the kills and the rest, so they have to stand there";
    player.send(keyDown(SDLK_RETURN));
    EXPECT_EQ(player.pages->shown(), TitlePage::MissionEnd) << "there is no next mission to start";
    // Leaving takes two clicks, and it is the second that gives the result.
    player.click("MainMenu");
    EXPECT_EQ(player.click("PREVMENU"), TitleResult::Restart);
}

TEST(CampaignRecord, AMissionIsPlayedByTheSideWhoseUnitsItGives) {
    const DemoScreen screen;
    VhCampaign campaign;
    ASSERT_TRUE(loadVhCampaign(screen.data, "Crossing", campaign)) << "either side may pick it";
    // The campaign's own side and mission serve as the counters. The result follows the mission
    // alone: the first is played by side 0 and the second by side 1, whichever side was picked.
    // Both counters end at 2, so they are set again below.
    for (campaign.side = 0; campaign.side < 2; ++campaign.side)
        for (campaign.mission = 0; campaign.mission < 2; ++campaign.mission)
            EXPECT_EQ(playedSide(screen.data, campaign), campaign.mission);
    campaign.missions[0].file = "gone.ota";
    campaign.mission = 0;
    campaign.side = 1;
    // Without a mission file to tell the side, the picked one stands.
    EXPECT_EQ(playedSide(screen.data, campaign), 1);
}

TEST(TitleScreen, ANewCampaignBeginsAtItsFirstMission) {
    Player player(TitlePage::NewCampaign);
    // A mission left over from an earlier campaign must not carry over: the start goes to the
    // first one, tarn01.
    player.campaign.mission = 1;
    player.clickAt(60, 328);
    player.look("new-campaign");
    player.click("START");
    player.look("briefing-tarn");
    EXPECT_EQ(player.campaign.name, "Tarn campaign");
    EXPECT_EQ(player.campaign.spec(), "tarn01.ota:1");
    player.click("PREVMENU");
    // Going back from the briefing of a new campaign leads to the single player page, not to the
    // page where it was chosen.
    EXPECT_EQ(player.pages->shown(), TitlePage::SinglePlayer);
}

TEST(TitleScreen, ARunRecordsTheOutcomeAndLeavesTextInputOff) {
    DemoScreen screen;
    // The queue has to exist before events can be pushed into it. SDL counts these calls, so the
    // one at the end of the test matches this.
    ASSERT_EQ(SDL_InitSubSystem(SDL_INIT_EVENTS), 0);
    SkirmishSetup setup;
    VhCampaign campaign;
    ASSERT_TRUE(loadVhCampaign(screen.data, "Tarn campaign", campaign));
    // The events are queued beforehand because endMission runs its own loop and returns only with
    // a result.
    for (SDL_Event event :
         {mouseDown(700, 480), mouseUp(700, 480), keyDown(SDLK_RETURN), keyDown(SDLK_RETURN)})
        SDL_PushEvent(&event);
    VhFrontEnd frontEnd({screen.gpu, screen.data, screen.settings, screen.clock});
    EXPECT_EQ(frontEnd.endMission(setup, campaign, 1), TitleResult::PlayMission);
    // The win is entered for the first mission, the second keeps its U, and the campaign moves on
    // to mission 1.
    EXPECT_EQ(campaign.outcomes.substr(0, 2), "WU");
    EXPECT_EQ(campaign.mission, 1);
    EXPECT_FALSE(SDL_IsTextInputActive());
    // The front end still exists here, so the run itself has to have given back the graphics
    // memory of its pages.
    EXPECT_EQ(screen.gpu.budget.bytes(), 0U);
    SDL_QuitSubSystem(SDL_INIT_EVENTS);
}

TEST(TitleScreen, ABrokenScreenLeadsToTheMainMenuAndIsNamedThere) {
    struct Case {
        const char* screen;
        TitlePage first;
        const char* button;  // It asks for that screen; null where the run opens with it.
    };
    for (const auto& [screen, first, button] : {Case{"mainmenu", TitlePage::MainMenu, nullptr},
                                                {"endmsn", TitlePage::MissionEnd, nullptr},
                                                {"msnbrief", TitlePage::CampaignSelect, "START"},
                                                {"tcp", TitlePage::Connection, "SELECT"}}) {
        const std::string path = std::string("guis/") + screen + ".gui";
        SCOPED_TRACE(path);
        Player player(TitlePage::MainMenu);
        // An empty file in the overlay hides the good one below it. It is set after the player was
        // built with working screens, and the pages are then built again to meet it.
        player.data.modOverlay = std::make_shared<hpi::FileMap>(hpi::FileMap{{path, {}}});
        player.pages.emplace(player.visit, first);
        if (button) player.click(button);
        player.look(std::string("broken-") + screen);
        EXPECT_NE(player.visit.notice.find(path), std::string::npos) << player.visit.notice;
        // The menu has to work in each case, even where its own screen file is the broken one.
        EXPECT_EQ(player.click("SINGLE"), TitleResult::SinglePlay);
        EXPECT_EQ(player.click("OPTIONS"), TitleResult::Options);
    }
}

TEST(TitleScreen, TheCampaignPickerCanBeLeftWithoutItsScreen) {
    Player player(TitlePage::MainMenu);
    // The art is read before the layers are cleared, since afterwards the overlay is all that is
    // left. The main menu is already built, so its button still works.
    hpi::FileMap art;
    for (const char* path : {"anims/commongui.gaf", "anims/hattfont12.gaf", "palettes/guipal.pal"})
        art[path] = player.data.read(path);
    player.data.layers.clear();
    player.data.modOverlay = std::make_shared<hpi::FileMap>(std::move(art));
    player.click("CAMPAIGN");
    player.look("missing-newgame");
    EXPECT_EQ(player.pages->shown(), TitlePage::CampaignSelect);
    EXPECT_NE(player.visit.notice.find("guis/newgame.gui"), std::string::npos);
    player.send(keyDown(SDLK_ESCAPE));
    EXPECT_EQ(player.pages->shown(), TitlePage::MainMenu);
}

TEST(BriefingText, ColoursWordsAndBreaksLines) {
    // Each character counts as 1, with room for 10 in a line. "&R" turns the text red, while "&1"
    // names no colour: the sign goes, the 1 stays and the usual grey returns. The second line
    // break makes an empty line, the word of 16 letters has a line to itself uncut, and the byte
    // 0xFF ends the word "z".
    const auto lines = layOutBriefing("&Rred a&1b\r\n\nmuchtoolongaword z\xFFrubbish", 10,
                                      [](std::string_view word) { return int(word.size()); });
    ASSERT_EQ(lines.size(), 4U);
    EXPECT_EQ(lines[0][1].colour, (SDL_Color{255, 64, 64, 255}));
    EXPECT_EQ(lines[0][2].text, "1b ");
    EXPECT_EQ(lines[0][2].colour, (SDL_Color{220, 220, 220, 255}));
    EXPECT_TRUE(lines[1].empty());
    EXPECT_EQ(lines[3][0].text, "z ");
}

}  // namespace
}  // namespace vh::title
