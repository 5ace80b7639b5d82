/*
 * Plays the match through its HUD: a test sets up a Player, adds and selects units, and sends
 * clicks and keys to places that it reads from the laid-out panels. Results are read from the
 * state of the controls, from commands in the outbox, from the simulated units or from the pixels
 * drawn. A wait between input and check lets the match take up the commands and lets the next
 * picture be drawn. Places are asked for anew at each use, since scale, alignment and selection
 * change the layout.
 */
#include "data/archives/play_data.h"
#include "tests/client/game/player.h"
#include "tests/support/data_set.h"

#include <set>

namespace vh::test {
namespace {

using client::OrderButton;

// The same clicks must work wherever the column stands, at any scale, and with the classic page.
TEST(OrdersPanel, ArmsAndSendsInEveryLook) {
    // Classic mode changes three things at once: the side setting, the scale of 1.25 and the data
    // that the panel draws from. The clicks below take their places from rectOf, so the same lines
    // serve both looks.
    for (const bool classic : {false, true}) {
        Settings settings;
        settings.hudSide = classic ? 0 : 1;
        settings.uiScale = classic ? 1.25f : 1;
        Player p(openMatch(), settings);
        if (classic)
            p.view.data.vfs = hpi::mountPlayVfs(p.view.data.dataDir, {}, {"Night Shift"}, true, nullptr);
        const std::int32_t commander = p.control.commanderId;
        p.select({commander});
        client::OrdersPanel& panel = p.hud.ordersPanel;
        // The height of the Patrol button proves that the intended look is in force: above 30 with
        // the classic page, 30 or less without. Otherwise both rounds could test the same panel.
        EXPECT_EQ(panel.rectOf(OrderButton::Patrol).h > 30, classic);
        EXPECT_EQ(p.hud.buildMenu.icons().size(), 11u);
        // A commander can use every button but Load and Unload, so those two must stay dark.
        for (std::uint8_t i = 0; i < client::orderPlaces; ++i) {
            const OrderButton button{i};
            EXPECT_EQ(panel.isLit(p.view.moment(), button),
                      button != OrderButton::Load && button != OrderButton::Unload)
                << +i;
        }

        // A press that starts on one button and ends on another counts for neither, so nothing may
        // be armed.
        p.drag(p.at(panel.rectOf(OrderButton::Patrol)), p.at(panel.rectOf(OrderButton::Stop)));
        EXPECT_EQ(p.control.armedOrder, client::ArmedOrder::None);
        // Patrol takes two clicks, one to arm it and one on the ground to send it. Cloak needs no
        // place and acts at once. Both must arrive after a single wait.
        p.click(p.at(panel.rectOf(OrderButton::Patrol)));
        p.click(p.at(600, 500));
        p.click(p.at(panel.rectOf(OrderButton::Cloak)));
        p.wait();
        EXPECT_TRUE(p.order(commander).patrol);
        EXPECT_TRUE(p.unit(commander).sight.cloakWanted);
    }
}

// Both presses come before any wait, so the second has to count on from the first one's result.
// Had both started from the unit's own value of 2, they would ask for the same step and the tank
// would end one step on.
TEST(OrdersPanel, TwoQuickPressesGoTwoSteps) {
    Player p;
    const std::int32_t tank = p.local.add("tartnk", 400, 480);
    p.select({tank});
    ASSERT_EQ(p.hud.ordersPanel.valueOf(OrderButton::FireOrders), 2);
    p.key(SDLK_f, KMOD_LSHIFT);
    p.key(SDLK_f, KMOD_LSHIFT);
    p.wait(45);
    EXPECT_EQ(p.unit(tank).standing.fireOrder, 1);
    // The panel must agree with the unit again once the commands have arrived.
    EXPECT_EQ(p.hud.ordersPanel.valueOf(OrderButton::FireOrders), 1);
}

// A key acts on what is selected at that moment, so each select must directly precede its key. One
// wait then serves both commands.
TEST(OrdersPanel, SwitchesARadarAndSendsAircraftToAPad) {
    Player p;
    const std::int32_t radar = p.add("tarrad", 400, 400), pad = p.add("tarpad", 640, 480),
                       plane = p.add("tarftr", 400, 520);
    p.unit(plane).health = sim::Fixed::fromInt(200);
    p.wait(30);
    p.select({radar});
    p.key(SDLK_x);
    p.select({plane});
    p.key(SDLK_k);
    p.wait(30);
    EXPECT_FALSE(p.local.frame().unit(radar)->active);
    EXPECT_EQ(p.order(plane).carrierId, pad);
}

TEST(BuildMenu, QueuesByTheKeysHeld) {
    Player p;
    const std::int32_t factory = p.add("tarfac", 500, 480);
    const sim::UnitType* const tank = p.view.data.registry.find("tartnk");
    p.select({factory});
    // Press and release fall on the same icon, which makes this a click with a button of choice.
    // The return value is the whole queue so far, not what this click added.
    const auto queuedAfter = [&](Held keys, Uint8 button) {
        p.held = keys;
        p.drag(p.icon("tartnk"), p.icon("tartnk"), button);
        p.wait();
        return p.local.frame().queuedCount(factory, tank);
    };
    // The counts add up from line to line: 1, then 5 more with Shift makes 6, a right click takes
    // one away for 5, and Shift with Ctrl adds 10 for 15.
    EXPECT_EQ(queuedAfter({}, SDL_BUTTON_LEFT), 1);
    EXPECT_EQ(queuedAfter({.shift = true}, SDL_BUTTON_LEFT), 6);
    EXPECT_EQ(queuedAfter({}, SDL_BUTTON_RIGHT), 5);
    EXPECT_EQ(queuedAfter({.shift = true, .ctrl = true}, SDL_BUTTON_LEFT), 15);
    p.held = {};
    p.click({p.icon("tartnk").x + 33, p.icon("tartnk").y});  // In the gap to its right.
    EXPECT_EQ(p.view.outbox.pendingCommands.size(), 1u);
    // Ctrl alone does not count up the queue but sets the type that the factory repeats, so the
    // returned number is of no interest here.
    queuedAfter({.ctrl = true}, SDL_BUTTON_LEFT);
    EXPECT_EQ(p.unit(factory).factory.repeatType, tank);
}

// Both silos stand in the match before the first round begins, because the braces of the loop are
// evaluated once. Each must still get exactly one missile from its own click.
TEST(BuildMenu, OrdersMissilesWithAndWithoutAPageForTheSilo) {
    Player p;
    for (const std::int32_t silo : {p.add("tarnuk", 400, 480), p.add("tarant", 600, 480)}) {
        p.select({silo});
        p.click(p.at(p.hud.buildMenu.stockRect));
        p.wait();
        EXPECT_EQ(p.local.frame().unit(silo)->stockQueued, 1);
    }
}

// 642 pixels leave room for few icons, so the menu has to spread them over pages. All three
// alignments are tried because each puts the arrows elsewhere.
TEST(BuildMenu, TheArrowsReachEveryIconInTheSmallestWindow) {
    for (const int align : {0, 1, 2}) {
        Settings settings;
        settings.buildBarAlign = align;
        Player p(openMatch(), settings, {642, 480});
        p.select({p.add("tareng", 400, 480)});
        // A set, since a type may turn up again when the pages come round.
        std::set<const sim::UnitType*> seen;
        // The icons are read before each click, so four pages are seen. Only the previous arrow is
        // pressed, and all 16 types must be reachable by going back alone.
        for (int page = 0; page < 4; ++page) {
            for (const client::TypeIcon& icon : p.hud.buildMenu.icons()) seen.insert(icon.type);
            p.click(p.at(p.hud.buildMenu.previousRect));
            p.wait();
        }
        EXPECT_EQ(seen.size(), 16u);
        // Neither arrow may leave the window on the left or slide under the column on the right.
        EXPECT_GE(p.hud.buildMenu.previousRect.x, 0);
        EXPECT_LE(p.hud.buildMenu.nextRect.right(), p.view.moment().layout.column.x);
    }
}

TEST(Minimap, ShowsOnlyWhatThePlayerKnowsAndMovesTheCamera) {
    Player p(matchOf(2));
    // Looks for the enemy's colour in a square of 5 by 5 pixels around the unit's place on the
    // minimap. The wait comes first, so that both the unit's position and the picture are current.
    const auto shows = [&](std::int32_t id) {
        p.wait(40);
        const client::UnitR& unit = *p.local.frame().unit(id);
        const WindowPoint at = p.onMinimap(unit.x, unit.z);
        return p.surface.count(p.view.viewer.playerColor(1), Rect{at.x - 2, at.y - 2, 5, 5}) > 0;
    };
    // With the commander switched off, the tarrad added later is what makes the difference between
    // the two checks.
    p.local.world().unit(p.control.commanderId)->activated = false;
    const std::int32_t enemy = p.add("scrsol", 900, 700, 1);
    EXPECT_FALSE(shows(enemy));
    p.add("tarrad", 400, 400);
    EXPECT_TRUE(shows(enemy));
    // A mark on the minimap is not knowledge of the unit: pointing at its place in the world must
    // still give no card.
    p.moveTo(p.at(enemy));
    EXPECT_FALSE(p.hud.hoverCard.cardOf(p.view.moment(), p.hud.hoverCard.subjectInWorld(p.view.moment())));

    // The camera starts elsewhere, so that the drag has something to move. Its end counts and not
    // its start: world point 600, 500 must come to within 20 pixels of the middle of the view.
    p.local.lookAt({500, 480}, 3);
    p.drag(p.onMinimap(300, 300), p.onMinimap(600, 500));
    const WindowPoint shown = p.at(600, 500);
    EXPECT_NEAR(shown.x, p.view.moment().layout.view.w / 2, 20);
    EXPECT_NEAR(shown.y, 360, 20);
}

TEST(HoverCard, HidesAnEnemysEconomy) {
    Player p;
    const std::int32_t mine = p.add("tarsol", 400, 480), theirs = p.add("scrsol", 600, 480, 1);
    p.wait(2);
    for (const std::int32_t id : {mine, theirs}) {
        p.moveTo(p.at(id));
        const auto card =
            p.hud.hoverCard.cardOf(p.view.moment(), p.hud.hoverCard.subjectInWorld(p.view.moment()));
        // The card itself must exist for both units. Without this, the enemy's 0 lines could
        // simply mean that there was no card.
        ASSERT_TRUE(card);
        EXPECT_EQ(card->lines.size(), id == mine ? 2u : 0u);
    }
}

TEST(HoverCard, LeavesFreeWhatMustBeReadAndStaysWhereNothingStands) {
    Player p;
    const std::int32_t building = p.add("tarsol", 400, 480);
    p.wait(2);
    const WindowPoint pointer = p.at(building);
    // The first box is where a card normally stands, 20 pixels right of and below the pointer. The
    // second shares its rows but ends at x = 120, so text there is no reason for the card to move.
    const Rect usual{pointer.x + 20, pointer.y + 20, 150, 40}, beside{20, usual.y, 100, usual.h};
    // Paints the usual place in one loud colour and draws the top layer over it. Any pixel of
    // another colour there means that the card covers it. The text to avoid must be set before
    // drawing.
    const auto covers = [&](const Rect& text) {
        constexpr SDL_Color ink{255, 0, 255, 255};
        p.hud.hoverCard.keepOff = text;
        fill(p.surface.gpu, usual, ink);
        p.hud.drawTop(p.view.moment());
        return p.surface.countOther(ink, usual) > 0;
    };
    p.moveTo(pointer);
    p.wait();
    p.wait(30);  // A card comes only when the pointer rests.
    // With no text to avoid the card takes its usual place, text in that place drives it away, and
    // text beside it leaves it alone.
    EXPECT_TRUE(covers({}));
    EXPECT_FALSE(covers(usual));
    EXPECT_TRUE(covers(beside));
}

TEST(HoverCard, StandsAboveTheLineThatThePlayerTypes) {
    Player p;
    p.select({p.add("tarfac", 300, 300)});
    p.wait();
    p.view.messages.chatOpen = true;
    const Rect line = client::typedLinePlace(p.view.moment()).rect, above{line.x, line.y - 60, line.w, 60};
    // Gives two counts for a pointer position: pixels of the line's own background inside the
    // line, and paint left untouched in the 60 pixels above it. The background colour is sampled
    // near the right end of the line, at its top.
    const auto inked = [&](WindowPoint pointer) {
        constexpr SDL_Color ink{255, 0, 255, 255};
        p.moveTo(pointer);
        p.wait();
        p.wait(30);
        for (const Rect& area : {line, above}) fill(p.surface.gpu, area, ink);
        p.hud.drawTop(p.view.moment());
        const SDL_Color plate = p.surface.pixel(line.right() - 4, line.y + 4);
        return std::pair{p.surface.count(plate, line), p.surface.count(ink, above)};
    };
    // The pointer on the selection bar gives the numbers to compare with. On the icon the line
    // must keep all of its background, while the card uses up some of the paint above.
    const auto [plateAlone, inkAlone] = inked(p.at(p.control.hudRects.selectionBar));
    const auto [plate, ink] = inked(p.icon("tartnk"));
    EXPECT_EQ(plate, plateAlone);
    EXPECT_LT(ink, inkAlone);
}

// At scale 1.6 a page can grow taller than a window of 768 pixels, so the panel has to hold its
// lower edge inside.
TEST(OrdersPanel, KeepsATallPageOfASideInALowWindow) {
    Settings settings;
    settings.uiScale = 1.6F;
    Player p(openMatch(), settings, {1024, 768}, "plainfield",
             hpi::mountPlayVfs(demoInstallation(), {}, {"Night Shift"}, true, nullptr));
    p.wait();
    EXPECT_LE(p.hud.ordersPanel.rect().bottom(), 768);
}

TEST(Diplomacy, GivesToAlliesSharesAndAddressesChat) {
    using Action = client::DiplomacyPanel::Action;
    sim::MatchConfig config = openMatch(3);
    // Puts seat 1 on the team of the player in seat 0, which leaves seat 2 as the enemy.
    config.slots[1].team = 0;
    Player p(config);
    p.view.viewer.diplomacy = {.chatTargets = 0b011, .humanSeats = 0b111};
    // The last argument leaves the tarsol unfinished, so that the gift below has something it must
    // not hand over.
    const std::int32_t tank = p.add("tartnk", 400, 480), frame = p.add("tarsol", 600, 480, 0, false);
    p.select({tank, frame});
    p.key(SDLK_F2);
    p.wait();
    // Clicks the item for this action and seat and tells whether there was one. It returns
    // straight after the click, so it does not go on through a list that the click may have
    // changed.
    const auto press = [&](Action action, int seat) {
        for (const auto& item : p.hud.diplomacy.items())
            if (item.action == action && item.seat == seat) return p.click(p.at(item.rect)), true;
        return false;
    };
    EXPECT_EQ(client::chatPrompt(p.view.moment()), "TO ALLIES: ");
    // A seat that is no ally has no Give item at all.
    EXPECT_FALSE(press(Action::Give, 2));
    EXPECT_TRUE(press(Action::Give, 1) && press(Action::ShareMetal, 0) && press(Action::Chat, 2) &&
                press(Action::Volume, 1));
    p.key(SDLK_F2);
    p.wait();
    // The finished tank changes hands and leaves the selection, while the unfinished unit stays
    // with both the player and the selection.
    EXPECT_EQ(p.unit(tank).owner, 1);
    EXPECT_EQ(p.control.selection, Ids{frame});
    EXPECT_EQ(p.local.frame().player(0).shareFlags, p.control.pendingShare);
    EXPECT_EQ(p.view.viewer.diplomacy.voiceVolumes[1], 50);
    // The chat targets began as 0b011, seats 0 and 1. The press for seat 2 adds the third bit,
    // which makes it all the human seats.
    EXPECT_EQ(client::chatPrompt(p.view.moment()), "TO ALL: ");
    EXPECT_FALSE(p.control.diplomacyOpen);
}

TEST(UnitSheet, OpensOnAnIconAndKeepsItsClicksFromTheWorld) {
    Player p;
    const std::int32_t factory = p.add("tarfac", 300, 300);
    p.select({factory});
    p.moveTo(p.icon("tartnk"));
    p.key(SDLK_F1);
    p.wait();
    ASSERT_TRUE(p.hud.unitInfo.isOpen());
    EXPECT_EQ(p.hud.unitInfo.screen()->find("NAME")->text, "Otter (tank)");
    const Rect sheet = p.control.hudRects.unitSheet;
    EXPECT_EQ(sheet, Rect(299, 231, 480, 258));
    // The middle of the sheet lies over the world. A click that fell through would give the
    // selected factory an order and so show up in the outbox.
    p.rightClick(p.at(sheet));
    p.click(p.at(sheet));
    EXPECT_TRUE(p.view.outbox.pendingCommands.empty());
    p.key(SDLK_ESCAPE);
    EXPECT_FALSE(p.hud.unitInfo.isOpen());
    // Escape closes the sheet and goes no further, so the selection survives.
    EXPECT_EQ(p.control.selection, Ids{factory});
}

TEST(UnitSheet, ItsButtonHidesNoText) {
    constexpr int letterWidth = 8, letterHeight = 10;
    Player p;
    float x = 300;
    for (const char* type : {"tarsol", "tartnk", "tarcmd"}) {
        const std::int32_t unit = p.add(type, x += 100, 480);
        p.wait(2);
        p.moveTo(p.at(unit));
        p.key(SDLK_F1);
        ASSERT_TRUE(p.hud.unitInfo.isOpen()) << type;
        const vhgui::Screen& sheet = *p.hud.unitInfo.screen();
        const vhgui::Gadget& done = *sheet.find("DONE");
        // Text gadgets are measured by their letters, 8 by 10 pixels each, and not by their own
        // width. An empty text gives an empty rectangle, which SDL never counts as an
        // intersection.
        const SDL_Rect button{done.xpos, done.ypos, done.width, done.height};
        for (const vhgui::Gadget& text : sheet.gadgets) {
            const SDL_Rect words{text.xpos, text.ypos, letterWidth * static_cast<int>(text.text.size()),
                                 letterHeight};
            EXPECT_FALSE(text.name == "TEXT" && SDL_HasIntersection(&words, &button))
                << type << ": " << text.text;
        }
        p.key(SDLK_ESCAPE);
    }
}

TEST(Hud, KeepsAStrangersWordsInsideTheirBoxes) {
    Player p;
    // insert puts 300 wide letters in front of bytes that cannot occur in UTF-8 and a line break.
    // The message below ends in a cut-off UTF-8 sequence and control characters, so length and bad
    // bytes are tested together.
    const std::string name = std::string("\xff\xfe\n").insert(0, 300, 'W');
    p.view.viewer.seats.playerNames[1] = name;
    p.view.messages.addChat({name, std::string("\xc3\t\x01").insert(0, 2000, 'W')});
    p.view.messages.chatOpen = p.control.scoreTableOpen = true;
    p.view.messages.chatText = std::string(200, 'W');
    p.wait();
    const float left = p.view.prefs.chatAlign == 0 ? 48 : 279;
    // The first check proves that text was drawn in the box 520 pixels wide, since the others
    // would also pass on an empty screen. The strip to its right and the one near the top must
    // stay black.
    EXPECT_GT(p.surface.countOther(opaqueBlack, {left, 300, 520, 300}), 1000);
    EXPECT_EQ(p.surface.countOther(opaqueBlack, {left + 521, 250, 1000 - left - 521, 400}), 0);
    EXPECT_EQ(p.surface.countOther(opaqueBlack, {347, 36, 600, 100}), 0);
}

}  // namespace
}  // namespace vh::test
