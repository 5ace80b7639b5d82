// Whole errands of a player, from his hands to what comes of them in the World.
#include "data/archives/installation.h"
#include "data/archives/play_data.h"
#include "tests/client/game/player.h"
#include "tests/support/data_set.h"

namespace vh::test {
namespace {

using client::ArmedOrder;
using client::WorldPoint;

// Measures on the frame the client shows, not in the World, so the unit must be present in that
// frame.
float distanceTo(Player& p, std::int32_t id, WorldPoint to) {
    return std::sqrt(distanceSq(p.local.frame().unit(id)->point(), to));
}

// Both passes load a tank and set it down again, each with a fresh Player. The mouse pass never
// arms an order by key: a right-button box over the tank loads it, and Alt with a right click
// unloads.
TEST(Transport, LoadsAndUnloadsByKeyAndByMouseAlone) {
    for (const bool byKey : {true, false}) {
        SCOPED_TRACE(byKey ? "L and U" : "a box with the right button, and Alt");
        Player p;
        const std::int32_t carrier = p.add("tartrn", 360, 480), tank = p.add("tartnk", 520, 480);
        const auto isAboard = [&] { return p.local.frame().unit(tank)->carrierId == carrier; };
        p.select({carrier});
        if (byKey) {
            p.key(SDLK_l);
            p.click(p.at(tank));
        } else {
            // The box runs from (460, 420) to (580, 540) and so surrounds the tank at (520, 480),
            // but not the carrier at x 360.
            p.drag(p.at(460, 420), p.at(580, 540), SDL_BUTTON_RIGHT);
        }
        ASSERT_TRUE(p.waitUntil(30, isAboard));

        if (byKey) p.key(SDLK_u);
        // Held is set directly because the Alt state reaches handleEvent through it and not
        // through the mouse event.
        p.held.alt = !byKey;
        EXPECT_EQ(p.cursorAt(p.at(700, 600)), CursorId::Unload);
        byKey ? p.click(p.at(700, 600)) : p.rightClick(p.at(700, 600));
        ASSERT_TRUE(p.waitUntil(30, [&] { return !isAboard(); }));
        EXPECT_LT(distanceTo(p, tank, {700, 600}), 32);
    }
}

TEST(Silo, BuildsAMissileAndFiresItAtAClickOnTheMinimap) {
    Player p;
    const std::int32_t silo = p.add("tarnuk", 200, 200), target = p.add("scrsol", 800, 300, 1);
    p.select({silo});
    p.click(p.at(p.hud.buildMenu.stockRect));
    // The World is ticked directly below, without wait, so the click's command has to be handed
    // over first.
    p.deliver();
    sim::World& world = p.local.world();
    // Stops as soon as one missile is in stock, or after 9000 ticks if none ever is. Refilling the
    // purse before each tick keeps the building from stalling for lack of metal or energy.
    for (int tick = 0; tick < 9000 && p.unit(silo).weapons.stockpile[0] == 0; ++tick) {
        auto& purse = world.roster.players[0].economy;
        purse.metal = purse.energy = 1000;
        world.tick();
    }
    // The loop bypassed the client, so the frame has to catch up before its stock can be read.
    p.wait();
    ASSERT_EQ(p.local.frame().unit(silo)->stock, 1);

    p.key(SDLK_a);
    // The aim is 60 units off the target at (800, 300), so it is the ground that is attacked and
    // the blast has to reach the target.
    EXPECT_EQ(p.cursorAt(p.onMinimap(800, 360)), CursorId::Attack);
    p.click(p.onMinimap(800, 360));
    // A destroyed unit may already be gone from the World, so a missing one counts as dead too.
    EXPECT_TRUE(p.waitUntil(40, [&] { return !world.unit(target) || !world.unit(target)->alive(); }));
    EXPECT_EQ(p.local.frame().unit(silo)->stock, 0);
}

TEST(Minimap, AnOrderOnAHillLandsWhereTheHillIsDrawn) {
    Player p(openMatch(), {}, {1280, 720}, "alderbrook");
    const client::Ground& ground = p.view.terrain.ground();
    // Away from the border, which orders keep clear of.
    WorldPoint hill{256, 256};
    // Walks a grid of 16 units and keeps the highest point; among equal heights the first one
    // found stays.
    for (float z = 256; z < 1600; z += 16) {
        for (float x = 256; x < 1600; x += 16) {
            if (ground.terrainLift({x, z}) > ground.terrainLift(hill)) hill = {x, z};
        }
    }
    // World units covered by one minimap pixel, which limits how exactly a click there can aim.
    const float pixel = p.view.camera.visW / p.view.moment().layout.minimapBox.w;
    // Ignoring the lift must miss by more than the tolerance of two pixels used below. On a lower
    // hill the test would pass even with the lift left out.
    ASSERT_GT(ground.terrainLift(hill), 2 * pixel);

    const std::int32_t flyer = p.add("tartrn", 1000, 1000);
    p.select({flyer});
    p.rightClick(p.onMinimap(hill.x, hill.z));
    EXPECT_TRUE(p.waitUntil(30, [&] { return distanceTo(p, flyer, hill) < 2 * pixel; }));
}

TEST(Minimap, ADragNeverScrollsAtTheEdgeAndEndsUnderAPanel) {
    Player p;
    p.view.prefs.edgeScroll = true;
    p.local.lookAt({500, 480}, 3);
    p.wait();
    const WindowPoint start = p.onMinimap(400, 400);
    p.moveTo(start);
    p.send(mouseDown(start.x, start.y));
    // Taken after the press, since pressing on the minimap moves the camera itself. From here on
    // its x must stay.
    const client::Camera held = p.view.camera;
    // 1279 is the last column of the window, where edge scrolling would start if no drag were
    // going on.
    p.moveTo({1279, start.y});
    p.wait(5);
    EXPECT_EQ(p.view.camera.x, held.x);

    // The panel is open when the button comes up and closed again afterwards. If the release were
    // lost to the panel, the next move over the minimap would still drag the camera.
    p.key(SDLK_F2);
    p.send(mouseUp(1279, start.y));
    p.key(SDLK_F2);
    p.moveTo(p.onMinimap(700, 700));
    EXPECT_EQ(p.view.camera.x, held.x);
}

TEST(Minimap, AUnitUnderFireBlinks) {
    Player p;
    const std::int32_t mine = p.add("tarsto", 400, 480), gun = p.add("scrlit", 520, 480, 1);
    // Looks 20 times, 4 ticks apart, and counts the looks at which no pixel of the player's colour
    // lies in a 5 by 5 box around the unit's dot.
    const auto timesUnseen = [&] {
        const WindowPoint at = p.onMinimap(400, 480);
        int unseen = 0;
        for (int look = 0; look < 20; ++look) {
            p.wait(4);
            unseen += p.surface.count(p.view.viewer.playerColor(0), Rect{at.x - 2, at.y - 2, 5, 5}) == 0;
        }
        return unseen;
    };
    // Both units hold fire at first, so the dot must never be missing. This rules out other causes
    // before the gun is let loose.
    EXPECT_EQ(timesUnseen(), 0);
    p.unit(gun).standing.fireOrder = 2;
    const int unseen = timesUnseen();
    // A dead unit has no dot either, which would pass for blinking.
    ASSERT_TRUE(p.unit(mine).alive());
    EXPECT_GT(unseen, 0);
    // The dot may be hidden for at most half of the looks, so the player can still find it.
    EXPECT_LE(unseen, 10);
}

TEST(Picking, TakesAnAircraftAboveAFactoryAndOneDotOfTwo) {
    Player p;
    const std::int32_t factory = p.add("tarfac", 560, 480), flyer = p.add("tartrn", 200, 560);
    p.select({flyer});
    p.rightClick(p.at(900, 540));
    // Waits until the aircraft has drawn level with the factory in the window, for 300 ticks at
    // most. Its course crosses x 560 at about z 550, some 70 south of the factory, but its height
    // draws it further up and so over the building.
    ASSERT_TRUE([&] {
        for (int tick = 0; tick < 300 && p.at(flyer).x < p.at(factory).x; ++tick) p.wait();
        return std::abs(p.at(flyer).y - p.at(factory).y) < 32;
    }());
    p.control.selection.clear();
    p.click(p.at(flyer));
    EXPECT_EQ(p.control.selection, Ids{flyer});

    Player wide(openMatch(), {}, {1280, 720}, "broadlevels");
    const Ids tanks{wide.add("tartnk", 3000, 3000), wide.add("tartnk", 3040, 3000)};
    // At the farthest zoom units are shown as dots. The tanks stand only 40 units apart, so each
    // click must take the nearer dot and not just the first one in reach.
    wide.local.lookAt({3000, 3000}, client::Camera::leastZoom);
    wide.wait(2);
    wide.local.draw();
    ASSERT_TRUE(wide.view.camera.farZoom);
    for (const std::int32_t tank : tanks) {
        wide.click(wide.at(tank));
        EXPECT_EQ(wide.control.selection, Ids{tank});
    }
}

TEST(Scrolling, BringsEveryCornerOfTheMapClearOfTheBars) {
    Player p(openMatch(), {}, {642, 480});
    p.view.prefs.edgeScroll = true;
    // Selecting the commander brings up the build menu, whose top edge is one of the limits
    // checked below.
    p.select({p.control.commanderId});
    const client::Camera& camera = p.view.camera;
    const client::HudRects& bars = p.control.hudRects;

    // Thirty ticks with the pointer in a corner are enough to scroll to the end of the map. There
    // the map's corner must lie beside the bars, not beneath them.
    p.moveTo({0, 0});
    p.wait(30);
    EXPECT_EQ(camera.project({0, 0}).x, 0);
    EXPECT_GE(camera.project({0, 0}).y, bars.resourceBar.bottom());

    // (641, 479) is the last pixel of this 642 by 480 window.
    p.moveTo({641, 479});
    p.wait(30);
    EXPECT_LE(camera.project({camera.visW, camera.visH}).x, p.view.moment().layout.column.x);
    EXPECT_LE(camera.project({camera.visW, camera.visH}).y, bars.buildMenu.y);
}

// The demo with its small map alone, and with no cursors, unit pictures or logos, or with damaged ones.
hpi::Vfs withoutArt(bool damaged) {
    const hpi::Vfs demo = hpi::mountRetailRoot(demoInstallation(), {}, {});
    auto files = std::make_shared<hpi::FileMap>();
    int taken = 0;
    for (const std::string& path : demo.list("")) {
        const std::string key = hpi::MountSet::key(path);
        const auto has = [&](const char* word) { return key.find(word) != std::string::npos; };
        const bool isArt = has("cursors.gaf") || has("unitpics/") || has("logos.gaf");
        taken += isArt;
        // Other maps are left out in both variants. Art is skipped when it is to be missing, but
        // kept when it is to be damaged.
        if ((isArt && !damaged) || (has("maps/") && !has("plainfield"))) continue;
        Bytes& bytes = (*files)[key] = demo.read(path);
        // Cutting a file to an eighth keeps its beginning, so it still opens like the real thing
        // and then breaks off.
        if (isArt) bytes.resize(bytes.size() / 8);
    }
    // Guards the filter itself: if the names matched nothing, the art would still be there and the
    // tests would prove nothing.
    EXPECT_GT(taken, 2);

    hpi::Vfs data;
    data.modOverlay = std::move(files);
    return data;
}

TEST(Hud, StaysPlayableInEveryLookAndWithoutArt) {
    enum Look { ClassicPage, BlockGlyphs, MissingArt, DamagedArt };
    // Each look gets the same errand: build, queue, select by box and by portrait, then patrol.
    // The look only changes the font setting and the data the match is started with.
    for (const Look look : {ClassicPage, MissingArt, BlockGlyphs, DamagedArt}) {
        SCOPED_TRACE(look);
        Settings settings;
        settings.uiFont = look == BlockGlyphs ? Settings::classicFont : 0;
        Player p(openMatch(), settings, {1280, 720}, "plainfield",
                 look == ClassicPage
                     ? hpi::mountPlayVfs(demoInstallation(), {}, {"Night Shift"}, true, nullptr)
                 : look == BlockGlyphs ? std::optional<hpi::Vfs>()
                                       : withoutArt(look == DamagedArt));
        const std::int32_t builder = p.add("tarcmd", 400, 440), factory = p.add("tarfac", 784, 544);
        const std::int32_t tank = p.add("tartnk", 400, 560), scout = p.add("tarsct", 480, 560);
        p.wait(2);

        p.click(p.at(builder));
        p.wait();
        // The first click picks the building from the menu and the second places it on the ground.
        // A help target then shows that the builder has begun work.
        p.click(p.icon("tarwnd"));
        p.click(p.at(480, 384));
        EXPECT_TRUE(p.waitUntil(20, [&] { return p.local.frame().unit(builder)->helpTarget != 0; }));
        // Resting on an icon for some ticks lets the HUD draw whatever belongs to hovering before
        // the picture is taken.
        p.moveTo(p.icon("tarsol"));
        p.wait();
        p.wait(10);
        p.local.draw();
        client::drawCursor(p.view);
        p.surface.show("hud_look_" + std::to_string(look));

        p.click(p.at(factory));
        p.wait();
        p.click(p.icon("tartnk"));
        // The box takes in the tank at (400, 560) and the scout at (480, 560), but not the builder
        // at z 440.
        p.drag(p.at(360, 520), p.at(520, 600));
        p.wait();
        EXPECT_EQ(p.control.selection, (Ids{tank, scout}));
        // Clicking the tank's portrait narrows the selection to it, which is why the scout must
        // have no patrol order at the end.
        p.click(p.at(p.hud.portraits.icons(), "tartnk"));
        p.wait();
        p.click(p.at(p.hud.ordersPanel.rectOf(client::OrderButton::Patrol)));
        p.click(p.onMinimap(600, 700));
        p.wait();
        EXPECT_EQ(p.local.frame().queuedCount(factory, p.unit(tank).type), 1);
        EXPECT_TRUE(p.order(tank).patrol);
        EXPECT_FALSE(p.order(scout).patrol);
    }
}

TEST(Hotkeys, ArmSelectAndSwitch) {
    Player p;
    const std::int32_t engineer = p.add("tareng", 400, 480), tank = p.add("tartnk", 480, 480);
    const std::int32_t flyer = p.add("tarftr", 560, 480), hidden = p.add("tartnk", 900, 100);
    const std::int32_t boat = p.add("tarbar", 100, 800), commander = p.control.commanderId;
    // Reads the chord from the preferences, so the test does not depend on which keys are bound.
    const auto press = [&](Act act) {
        const KeyChord chord = p.view.prefs.hotkeys.chord(act);
        p.key(chord.key, (chord.mods & KeyChord::ctrl ? KMOD_LCTRL : 0) |
                             (chord.mods & KeyChord::shift ? KMOD_LSHIFT : 0));
    };
    // At this zoom only the engineer, the tank and the aircraft are on screen; the commander, the
    // boat and the second tank are not.
    p.local.lookAt({480, 480}, 4);

    const std::pair<Act, Ids> sets[] = {{Act::SelectAll, {commander, engineer, tank, flyer, hidden, boat}},
                                        {Act::SelectOnScreen, {engineer, tank, flyer}},
                                        {Act::SelectOnScreenType, {tank}},
                                        {Act::SelectBuilders, {commander, engineer}},
                                        {Act::SelectFlying, {flyer}},
                                        {Act::SelectBoats, {boat}}};
    for (const auto& [act, expected] : sets) {
        // Starting from the tank off screen shows that each key replaces the selection. For
        // SelectOnScreenType it also supplies the type: the result is the other tank, the one on
        // screen.
        p.select({hidden});
        press(act);
        EXPECT_EQ(p.control.selection, expected) << int(act);
    }

    p.select({engineer, tank});
    for (const auto& [act, armed] :
         {std::pair{Act::Guard, ArmedOrder::Guard}, {Act::Repair, ArmedOrder::Repair}}) {
        press(act);
        EXPECT_EQ(p.control.armedOrder, armed);
    }

    const int moveOrders = p.local.frame().unit(tank)->moveOrders;
    for (const Act act : {Act::MoveOrders, Act::Track, Act::ScoreTable, Act::RetailZoom}) press(act);
    // The new move orders travel as a command, so they show in the frame only after a delivery and
    // a tick.
    p.wait();
    EXPECT_NE(p.local.frame().unit(tank)->moveOrders, moveOrders);
    EXPECT_TRUE(p.view.camera.cameraFollow && p.control.scoreTableOpen);
    // The zoom was 4, so this key must have brought it down.
    EXPECT_LT(p.view.camera.zoom, 1.2f);

    p.select({tank});
    press(Act::FullRadar);
    // The minimap point is worked out after the key press, so it follows the layout that FullRadar
    // leaves. Delivering is enough to read the order; no tick is needed.
    p.rightClick(p.onMinimap(800, 700));
    p.deliver();
    EXPECT_NEAR(p.order(tank).moveGoalX.toFloat(), 800, 4);
}

}  // namespace
}  // namespace vh::test
