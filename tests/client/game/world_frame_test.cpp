#include "client/scene/frame_camera.h"
#include "client/scene/shot_painter.h"
#include "client/visuals/poses.h"
#include "sim/units/units.h"
#include "tests/support/game/local_view.h"
#include "tests/support/ui/surface.h"

#include <gtest/gtest.h>

namespace vh::client {
namespace {

struct WorldFrame : testing::Test {
    WorldFrame() {
        view.prefs.tacticalDots = false;
        local.lookAt({500, 500});
    }

    void show() {
        local.play(4);
        local.draw();
    }
    long ops(DrawOp::Kind kind) {
        return std::ranges::count(local.stage().scene.drawList().ops, kind, &DrawOp::kind);
    }
    WindowPoint pixelOf(WorldPoint ground) {
        return view.moment().layout.toWindow(view.moment().projectGround(ground));
    }

    test::Surface surface{800, 600};
    test::LocalView local{surface.gpu, surface.clock};
    GameView& view = *local.view;
    Control& control = local.stage().control;
};

TEST(PaintOrder, GoesByLayerThenDepthWithCargoAfterItsCarrier) {
    PaintItems paint;
    paint.items = {{.depth = 100, .layer = paint_layer::air, .effect = 6, .after = 1},
                   {.depth = 100, .layer = paint_layer::air, .effect = 5},
                   {.depth = 210, .effect = 3},
                   {.depth = 210, .effect = 4},
                   {.depth = 200, .effect = 2},
                   {.depth = -8, .effect = 1},
                   {.depth = 300, .layer = paint_layer::low, .effect = 0}};
    paint.sort();
    EXPECT_TRUE(std::ranges::is_sorted(paint.items, {}, &PaintItem::effect));
}

TEST_F(WorldFrame, AnArmyIsOneRunUnlessATreeOrASpecialUnitStandsBetween) {
    view.prefs.hiddenUnits = 0;
    for (int i = 0; i < 36; ++i) local.add("tartnk", float(400 + i % 6 * 40), float(380 + i / 6 * 48));
    local.add("tarlit", 680, 500, 0, false);
    show();
    const DrawList& list = local.stage().scene.drawList();
    const auto bothRuns = [](const DrawOp& a, const DrawOp& b) {
        return a.kind == DrawOp::ModelRun && b.kind == a.kind;
    };
    EXPECT_GE(list.sources.size(), 36U);
    EXPECT_TRUE(std::ranges::adjacent_find(list.ops, bothRuns) == list.ops.end());
    EXPECT_EQ(ops(DrawOp::Unit), 1);
}

TEST_F(WorldFrame, AGhostIsTurnedAsTheBuildingWillBe) {
    const sim::UnitType& tower = *view.data.registry.find("tarhvy");
    const std::int32_t id = sim::units::spawn(local.world(), &tower, 504, 504, {}, 0, true);
    show();
    const Moment m = view.moment();
    Bodies& bodies = local.stage().scene.bodies;
    const hiddenunits::Box built = hiddenunits::boundsOf(bodies.geometryOf(id)->vertices);

    constexpr SDL_Color magenta{255, 0, 255, 255};
    surface.gpu.clear(magenta);
    bodies.drawGhostAt(m, tower, m.frame.unit(id)->point(), GhostTint::Allowed);
    // The barrels reach out on one side only.
    for (const float y : {built.top, built.bottom - 3})
        EXPECT_GT(surface.countOther(magenta, Rect(built.left, y, built.right - built.left, 3)), 0) << y;
}

TEST_F(WorldFrame, CargoRisesWithItsAirTransportAndBothDoSoBetweenTicksToo) {
    const std::int32_t transport = local.add("tartrn", 480, 500), tank = local.add("tartnk", 520, 500);
    view.outbox.pendingCommands.push_back({.type = net::Cmd::Load, .unit = tank, .param = transport});
    const auto climbsWithIt = [&] {
        const UnitR* const cargo = local.frame().unit(tank);
        return cargo && cargo->carrierId == transport && local.frame().unit(transport)->altitude > 120;
    };
    for (int tick = 0; tick < 900 && !climbsWithIt(); ++tick) local.play(1);
    ASSERT_TRUE(climbsWithIt());
    cosmeticStep(view, 0);

    const auto heightAt = [&](std::int32_t id, float alpha) {
        Moment m = view.moment();
        m.alpha = alpha;
        const UnitR& unit = *m.frame.unit(id);
        return uLiftY(m, local.stage().visuals, unit) + altLift(m, local.stage().visuals, unit);
    };
    for (const std::int32_t id : {transport, tank}) {
        EXPECT_FLOAT_EQ(heightAt(id, 1), sim::Fixed::fromRaw(local.frame().unit(id)->fixY).toFloat() / 2);
        EXPECT_LT(heightAt(id, 0.5F), heightAt(id, 1));
    }
}

TEST_F(WorldFrame, AUnitBehindATowerGetsADotOrMakesItFade) {
    local.add("tarlit", 504, 504);
    const std::int32_t behind = local.add("tarsct", 504, 490);
    local.add("tarsct", 504, 530);
    view.prefs.hiddenUnits = 1;
    local.play(1);
    view.viewer.paused = true;
    show();
    EXPECT_EQ(local.stage().scene.hiddenDotIds(), std::vector{behind});
    EXPECT_EQ(ops(DrawOp::Unit), 0);

    view.prefs.hiddenUnits = 2;
    for (int i = 0; i < 3; ++i) show();
    EXPECT_TRUE(local.stage().scene.hiddenDotIds().empty());
    EXPECT_EQ(
        std::ranges::count(local.stage().scene.drawList().ops, view.prefs.hiddenFadeAlpha, &DrawOp::alpha),
        1);
}

TEST_F(WorldFrame, AMissileFiredEastAndUpHasItsFlameBelowAndToTheWest) {
    sim::Projectile shot;
    shot.weapon = &view.data.registry.find("taraac")->weapons.front();
    shot.vhSelfProp = shot.guided = true;
    shot.x = shot.z = sim::Fixed::fromInt(50);
    shot.heading = 0x4000;
    shot.pitch = 0x2000;
    shot.endTick = 100;
    Camera camera;
    camera.zoom = 4;
    ShotPainter painter(surface.gpu, local.stage().art);
    const auto drawnIn = [&](const Rect& area) {
        surface.gpu.clear(test::opaqueBlack);
        DrawList list;
        painter.add(list, seenThrough(view.moment(), camera), shot);
        for (const DrawOp& op : list.ops) renderTriangles(surface.gpu, op.texture, list.trianglesOf(op));
        return surface.countOther(test::opaqueBlack, area);
    };
    const Rect flame(100, 200, 75, 100), nose(215, 100, 100, 97);
    EXPECT_GT(drawnIn(flame), 0);
    shot.age = 200;
    EXPECT_EQ(drawnIn(flame), 0) << "burnt out";
    EXPECT_GT(drawnIn(nose), 0);
}

TEST_F(WorldFrame, AtTheSmallestZoomUnitsAreDotsUntilWellPastIt) {
    local.add("tartnk", 500, 500);
    view.prefs.tacticalDots = true;
    const float least = view.camera.minZoom(view.moment().layout.view);
    for (const auto& [factor, dots] : {std::pair(1.1F, false), {1.0F, true}, {1.1F, true}, {1.25F, false}}) {
        local.lookAt({500, 500}, factor * least);
        show();
        EXPECT_EQ(ops(DrawOp::ModelRun) == 0, dots) << factor;
        const WindowPoint at = pixelOf({500, 500});
        if (dots) {
            EXPECT_EQ(surface.pixel(int(at.x), int(at.y)), view.viewer.playerColor(0));
        }
    }
}

TEST_F(WorldFrame, ASelectedUnitIsOutlinedAndShowsItsRangeWithShift) {
    const std::int32_t tank = local.add("tartnk", 500, 500);
    const SDL_Color outline{83, 223, 79, 255};
    const auto redAtItsRange = [&] {
        const WindowPoint at =
            pixelOf({500, 500 - float(local.frame().unit(tank)->type->weapons.front().range)});
        return std::ranges::any_of(std::array{-1, 0, 1}, [&](int row) {
            const SDL_Color pixel = surface.pixel(int(at.x), int(at.y) + row);
            return pixel.r > 220 && pixel.g < 100;
        });
    };
    show();
    EXPECT_EQ(surface.count(outline), 0);
    control.selection = {tank};
    show();
    EXPECT_GT(surface.count(outline), 60);
    EXPECT_FALSE(redAtItsRange());
    view.held.shift = true;
    show();
    EXPECT_TRUE(redAtItsRange());
}

TEST_F(WorldFrame, ShiftShowsTheCursorOfAQueuedOrderAtItsPoint) {
    const std::int32_t tank = local.add("tartnk", 400, 500);
    control.selection = {tank};
    view.outbox.pendingCommands.push_back({.type = net::Cmd::Move, .unit = tank, .x = 600, .z = 400});
    show();
    const WindowPoint goal = pixelOf({600, 400});
    const auto nearGoal = [&] { return readPixels(surface.gpu, {int(goal.x) - 8, int(goal.y) - 8, 16, 16}); };
    const Bytes without = nearGoal();
    view.held.shift = true;
    view.messages.chatOpen = true;  // so that no ring can cross the place
    local.draw();
    EXPECT_FALSE(nearGoal() == without);
}

TEST_F(WorldFrame, AnEnemyOutOfSightHasNoBodyAndOnRadarABlip) {
    local.add("scrsol", 930, 700, 1);  // beyond the commander's own radar
    local.lookAt({930, 700}, 2);
    const auto coloured = [&] {
        const WindowPoint at = pixelOf({930, 700});
        const SDL_Color pixel = surface.pixel(int(at.x) + 6, int(at.y));
        return pixel.r > pixel.g + 30;
    };
    show();
    EXPECT_FALSE(coloured());
    local.add("tarrad", 150, 150);
    local.play(60);
    show();
    EXPECT_TRUE(coloured());
    EXPECT_EQ(ops(DrawOp::ModelRun), 0);
}

TEST_F(WorldFrame, TheDemoHasEveryEffectThatIsAskedForByName) {
    for (const char* name :
         {"flame", "pillaroflight", "deathmagic:purpledeath", "fx:shadow", "fx:flamestream", "fx:cannonshell",
          "fx:plasmasm", "fx:plasmamd", "fx:ultrashell"})
        EXPECT_NE(local.stage().art.effectFor(name), nullptr) << name;
}

TEST_F(WorldFrame, TheGhostOfABuildingIsBoxedGreenWhereItFitsAndRedElsewhere) {
    control.selection = {local.add("tareng", 400, 400)};
    local.add("tarfac", 600, 500);
    show();
    control.armedBuild = view.data.registry.find("tarsol");
    for (const auto& [x, fits] : {std::pair(440.0F, true), {600.0F, false}}) {
        const WindowPoint at = pixelOf({x, 500});
        view.pointer = {at, view.moment().layout.toView(at), true};
        show();
        EXPECT_EQ(surface.count({70, 240, 90, 255}) > 200, fits);
        EXPECT_EQ(surface.count({240, 50, 40, 255}) > 200, !fits);
    }
    // A click on a panel places nothing.
    control.hudRects.unitSheet = {view.pointer.pointerRaw.x - 5, view.pointer.pointerRaw.y - 5, 10, 10};
    show();
    EXPECT_EQ(surface.count({240, 50, 40, 255}), 0);
}

}  // namespace
}  // namespace vh::client
