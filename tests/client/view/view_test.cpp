#include "client/view/camera_moves.h"
#include "sim/world/world.h"
#include "tests/support/client/captured_match.h"
#include "tests/support/ui/surface.h"

#include <gtest/gtest.h>

namespace vh::client {
namespace {

using test::CapturedMatch;

TEST(Layout, PlacesThePanelsInSmallAndLargeWindows) {
    const struct {
        PixelSize window;
        float scale;
        Rect column, minimap, orders, stats, resources, selection, menu;
        int icons;
        float bottom;
    } cases[] = {
        {{1280, 720},
         1,
         {1078, 0, 202, 720},
         {1084, 6, 190, 190},
         {1084, 202, 190, 242},
         {1084, 578, 190, 136},
         {323, 0, 432, 32},
         {219, 680, 640, 40},
         {175, 610, 728, 68},
         16,
         110},
        {{3840, 2160},
         2,
         {3436, 0, 404, 2160},
         {3448, 12, 380, 380},
         {3448, 404, 380, 484},
         {3448, 1876, 380, 272},
         {1286, 0, 864, 64},
         {1078, 2080, 1280, 80},
         {990, 1940, 1456, 136},
         26,
         220},
    };
    for (const auto& c : cases) {
        ViewPrefs prefs;
        prefs.uiScale = c.scale;
        const Layout layout(prefs, c.window);
        EXPECT_EQ(layout.column, c.column);
        EXPECT_EQ(layout.minimapBox, c.minimap);
        EXPECT_EQ(layout.orders.rect, c.orders);
        EXPECT_EQ(layout.stats(9).rect, c.stats);
        EXPECT_EQ(layout.resourceBar.rect, c.resources);
        EXPECT_EQ(layout.selectionBar(false).rect, c.selection);
        EXPECT_EQ(layout.buildMenu(11).rect, c.menu);
        EXPECT_EQ(layout.buildIconsThatFit(), c.icons);
        EXPECT_EQ(layout.overscrollBottom(), c.bottom);
    }
    ViewPrefs left;
    left.hudSide = 0;
    const Layout low(left, {800, 300});
    EXPECT_EQ(low.toView({202, 0}).x, 0);
    EXPECT_LE(low.orders.rect.bottom(), 300);
    EXPECT_EQ(low.statsRowsThatFit(low.orders.rect.bottom()), 0);
}

TEST(Ground, PicksWhatIsDrawnUnderThePointerAndOfTwoSurfacesTheOneInFront) {
    std::vector<std::uint8_t> heights(32 * 32, 10);
    std::fill(heights.begin() + 16 * 32, heights.end(), 200);  // A cliff that hides the plain north of it.
    const Ground ground(heights, 32, 32, 0);
    Camera camera;
    camera.x = 20, camera.z = -30, camera.zoom = 2;
    for (const WorldPoint point : {WorldPoint{100, 60}, {100, 270}, {300, 480}}) {
        const WorldPoint picked = ground.pickWorld(camera, camera.project(point, ground.terrainLift(point)));
        EXPECT_NEAR(picked.x, point.x, 0.01);
        EXPECT_NEAR(picked.z, point.z, 0.6);
    }
    EXPECT_NEAR(ground.groundAt({100, 195}).z, 295, 0.6);
    EXPECT_EQ(ground.wallOcclusionY(camera, {100, 200}), camera.project({100, 256}, 100).y);
    EXPECT_EQ(ground.wallOcclusionY(camera, {100, 300}), Ground::noWall);
    EXPECT_EQ(ground.flyerGround({100, 130}), 200);
    EXPECT_EQ(ground.heightAbove({NAN, 1e30f}), 200);
}

TEST(Camera, ZoomsAboutThePointerAndNeverLeavesTheMap) {
    CapturedMatch match("broadlevels");
    Camera& camera = match.camera;
    camera.x = camera.z = 1000;
    Pointer pointer;
    trackMouse(pointer, match.moment().layout, {300, 200});
    const WorldPoint under = camera.flat(pointer.pointerView);
    cameraInput(camera, match.moment(), pointer, test::wheel(1));
    EXPECT_GT(camera.zoom, 1);
    EXPECT_NEAR(camera.flat(pointer.pointerView).x, under.x, 0.01);

    for (int notch = 0; notch < 60; ++notch) cameraInput(camera, match.moment(), pointer, test::wheel(-1));
    camera.x = NAN, camera.z = 1e9f;
    prepareCamera(camera, match.moment());
    EXPECT_FLOAT_EQ(camera.zoom, 1078 / camera.visW);
    EXPECT_NEAR(camera.x, 0, 0.01);
    EXPECT_NEAR(camera.project({0, camera.visH}).y, 720, 0.01);

    // Only what panels hide may lie past the map's end.
    match.control.hudRects.selectionBar = {219, 680, 640, 40};
    for (const float strip : {40.0f, 0.0f}) {
        cameraFrame(camera, match.moment(), pointer, match.control, 0.1f);
        camera.z = 1e9f;
        prepareCamera(camera, match.moment());
        EXPECT_NEAR(camera.project({0, camera.visH}).y, 720 - strip, 0.01);
        match.control.hudRects.selectionBar = {};
    }
}

TEST(Camera, AWindowOfAnotherSizeShowsTheSameMiddle) {
    constexpr PixelSize small{1000, 600}, large{1800, 1000};
    const auto middleOf = [](const Camera& camera, PixelSize view) {
        return camera.flat({static_cast<float>(view.w) / 2, static_cast<float>(view.h) / 2});
    };
    // In the middle of the map, and where the larger view has no room.
    for (const WorldPoint seen : {WorldPoint{2000, 1500}, {600, 350}}) {
        Camera camera;
        camera.setMapSize(4096, 4096);
        camera.zoom = 1;
        camera.centreOn(seen, small);
        camera.resizeView(small, large);
        EXPECT_EQ(middleOf(camera, large).x, std::max(900.0f, seen.x));
        camera.resizeView(large, small);
        EXPECT_EQ(middleOf(camera, small).x, seen.x);
        EXPECT_EQ(middleOf(camera, small).z, seen.z);
    }

    Camera camera;
    camera.setMapSize(1600, 1600);
    camera.zoom = 0.7f;
    camera.centreOn({800, 800}, small);
    camera.resizeView(small, large);
    EXPECT_GT(camera.zoom, 1);
    camera.resizeView(large, small);
    EXPECT_EQ(camera.zoom, 0.7f);
    camera.resizeView(small, large);
    camera.pan(0, 100);
    const float chosen = middleOf(camera, large).z;
    camera.resizeView(large, small);
    EXPECT_NEAR(middleOf(camera, small).z, chosen, 0.01) << "the player has moved on";
}

TEST(Messages, WhatUnitsRepeatIsWrittenOnceAndNeverPushesOutWhatPlayersWrite) {
    Messages messages;
    messages.addChat({.sender = "Ada", .text = "attack now"});
    for (int second = 0; second < 60; ++second) {
        messages.remark("Works: Unit limit reached");
        messages.ageChat(1, 0);
    }
    ASSERT_EQ(messages.chatLines.size(), 2U);
    EXPECT_EQ(messages.chatLines[0].text, "attack now");
    EXPECT_LE(messages.chatLines[1].age, GameChat::secondsShown) << "it is there to be read";
}

TEST(Camera, TheWindowsEdgeScrollsUnlessAPanelIsAimedAt) {
    CapturedMatch match("broadlevels");
    const struct {
        WindowPoint at;
        float right, down;
    } cases[] = {{{23, 300}, -200, 0},
                 {{24, 300}, 0, 0},
                 {{1279, 719}, 200, 200},
                 {{1270, 100}, 0, 0},
                 {{-5, 300}, 0, 0}};
    for (const auto& c : cases) {
        match.camera.x = match.camera.z = 0;
        cameraFrame(match.camera, match.moment(), {c.at, {}, true}, match.control, 0.1f);
        EXPECT_FLOAT_EQ(match.camera.x, c.right) << c.at.x;
        EXPECT_FLOAT_EQ(match.camera.z, c.down) << c.at.x;
    }
}

TEST(Selection, LosesWhatCannotBeSeenAndAWatcherKeepsOneOwner) {
    CapturedMatch match("broadlevels");
    const auto own = match.add("tartnk", 300, 1000), hidden = match.add("scrtnk", 2600, 2600, 1);
    match.control.selection = {hidden, own, 9999};
    match.run(2);
    EXPECT_EQ(match.control.selection, std::vector{own});

    match.viewer.spectator = match.viewer.revealAll = true;
    match.control.selection = {9999, hidden, own};
    match.run(1);
    EXPECT_EQ(match.control.selection, std::vector{hidden});
    EXPECT_EQ(hudPlayer(match.control, match.frame(), match.viewer), 1);
}

}  // namespace
}  // namespace vh::client
