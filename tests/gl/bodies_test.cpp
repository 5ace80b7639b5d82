/*
 * Draws units through Bodies into a GL window and checks the pixels together with the counters
 * that tell how they were drawn. Each test builds a Parade, adds blocks of units, settles them and
 * calls draw() once per frame. Geometry, vertices, shadow tiles and impostors are kept from one
 * draw to the next, so the number of draws before a check is part of the test. Pictures are
 * compared with others drawn in the same test, not with stored ones.
 */
#include "client/bodies/bodies.h"

#include "client/game/game_view.h"
#include "client/game/stage.h"
#include "sim/orders/entry.h"
#include "sim/world/world.h"
#include "tests/support/game/gl_window.h"
#include "tests/support/game/local_view.h"

#include <gtest/gtest.h>

// Every fast road falls back in silence, so each test asks both whether it was taken and what it drew.
namespace vh::client {
namespace {

using ArenaResult = render::VertexArenaPlanner::Result;

constexpr WorldPoint centre{2000, 2000};

Settings settingsWith(int textureFilter) {
    Settings settings;
    settings.textureFilter = textureFilter;
    settings.tacticalDots = settings.treeSway = false;
    settings.hiddenUnits = 0;
    return settings;
}

// Units on the demo's largest map, drawn on magenta without anything else of the world.
struct Parade {
    explicit Parade(const char* renderer = "opengl", int textureFilter = 2)
        : window(renderer),
          local(window.gpu, window.clock, "broadlevels", test::matchOf(2), settingsWith(textureFilter)) {
        local.view->viewer.revealAll = true;
    }

    // Lays the units out in rows around the centre, with owners taking turns. Integer division
    // decides the middle: 24 units, 8 across and 40 apart, stand at x offsets from -160 to 120 and
    // z offsets from -40 to 40. A positive north lowers z.
    void addBlock(const char* type, int count, int across, float spacing, int owners = 1, float north = 0) {
        for (int i = 0; i < count; ++i)
            ids.push_back(local.add(type, centre.x + (i % across - across / 2) * spacing,
                                    centre.z - north + (i / across - count / across / 2) * spacing,
                                    i % owners));
    }
    // Until every unit has a script that has come to rest. Enemies among them must not start to shoot.
    void settle(float zoom = 1) {
        // Bigger crowds get more ticks: 300 units play 8 + 4 = 12.
        local.play(8 + static_cast<int>(ids.size()) / 64);
        local.lookAt(centre, zoom);
    }
    // Draws one frame and returns its pixels. The list must be complete before placeVertices()
    // sees it, and the vertices must be placed before drawRuns() uses them. The items point at
    // units of this moment's frame, so they are collected anew each time.
    Bytes draw() {
        const Moment m = local.view->moment();
        items.clear();
        for (const std::int32_t id : ids) items.push_back({m.frame.unit(id)->z, m.frame.unit(id)});
        // Stable, so that units of equal depth keep the order of ids and repeated frames overlap
        // in the same way.
        std::ranges::stable_sort(items, {}, &PaintItem::depth);
        window.gpu.clear({200, 100, 200, 255});
        bodies.build(m, items, selection);
        bodies.groundShadows(m, items);
        list.clear();
        for (const PaintItem& item : items) bodies.addUnit(list, *item.unit);
        bodies.placeVertices(m, list);
        // An op with a unit is drawn by itself; drawRuns() takes a stretch of ops from i on and
        // returns where to continue.
        for (std::size_t i = 0; i < list.ops.size();)
            if (list.ops[i].unit) bodies.drawUnit(m, *list.ops[i++].unit, 255);
            else i = bodies.drawRuns(list, i);
        return window.pixels();
    }
    const auto& arenaPlan() { return bodies.modelRuns().arena.planner().lastPlan(); }
    std::ptrdiff_t count(auto&& holds) {
        return std::ranges::count_if(ids, [&](std::int32_t id) { return holds(*bodies.geometryOf(id)); });
    }

    test::GlWindow window;
    test::LocalView local;
    // Declared after window and local because it is built from their parts: it is constructed
    // after them and destroyed before them.
    Bodies bodies{window.gpu, local.view->pool, local.stage().art, local.stage().visuals};
    std::vector<std::int32_t> ids, selection;
    std::vector<PaintItem> items;
    DrawList list;
};

// With "opengl" the vertices must go through the arena, and with filter 0 the palette must be
// indexed as well. With "opengles2" neither may happen, yet the pictures must agree to the pixel.
TEST(Bodies, OurOwnGlDrawsWhatTheRendererDraws) {
    for (const auto& [filter, zoom] : {std::pair{0, 1.0F}, {2, 1.7F}, {0, 0.5F}}) {
        std::vector<Bytes> pictures;
        for (const std::string renderer : {"opengl", "opengles2"}) {
            Parade parade(renderer.c_str(), filter);
            parade.addBlock("tareng", 24, 8, 40, 2, -60);
            parade.addBlock("tarsol", 3, 3, 90, 1, 60);
            parade.addBlock("tarrad", 2, 2, 300, 2, 70);
            parade.addBlock("tarfac", 1, 1, 0, 1, 170);  // too large for an impostor
            parade.settle(zoom);
            parade.draw();  // impostors are made once the view rests
            pictures.push_back(parade.draw());
            for (int frame = 0; frame < 2; ++frame)
                EXPECT_EQ(test::differingPixels(pictures.back(), parade.draw()), 0U);

            const bool own = renderer == "opengl";
            const PaletteSheets& sheets = parade.local.stage().art.sheets;
            EXPECT_EQ(sheets.mode(), own && filter == 0 ? PaletteMode::Indexed : PaletteMode::Baked);
            EXPECT_EQ(sheets.counts.indexedDraws > 0, own && filter == 0);
            EXPECT_EQ(sheets.counts.failedDraws + parade.bodies.modelRuns().counts.failedBegins, 0U);
            EXPECT_EQ(parade.bodies.modelRuns().counts.spans, own ? 1U : 0U);
            EXPECT_EQ(parade.arenaPlan().placed(), own);
            EXPECT_EQ(parade.bodies.shadowAtlas().status(), "active");
        }
        EXPECT_EQ(test::differingPixels(pictures[0], pictures[1]), 0U)
            << "filter " << filter << ", zoom " << zoom;
    }
}

TEST(Bodies, StandingUnitsCostNoWalkNoUploadAndNoShadowTile) {
    Parade parade;
    parade.addBlock("tareng", 150, 15, 36);
    parade.settle();
    parade.draw();
    // The arena needs three draws to come to rest: at first everything is new, then the vertices
    // go into a new buffer, and from the third draw on nothing is copied.
    EXPECT_EQ(parade.arenaPlan().result, ArenaResult::TooMuchChanged);
    EXPECT_EQ(parade.bodies.shadowAtlas().tilesDrawn(), 150U);
    // More than one worker is expected exactly when the pool has more than one thread.
    EXPECT_EQ(parade.bodies.workersUsed() > 1, parade.local.view->pool.threads() > 1);
    parade.draw();
    EXPECT_EQ(parade.arenaPlan().result, ArenaResult::PlacedInNewBuffer);
    parade.draw();
    EXPECT_EQ(parade.arenaPlan().result, ArenaResult::Placed);
    EXPECT_TRUE(parade.arenaPlan().copies.empty());
    EXPECT_EQ(parade.count([](const UnitGeom& geom) { return geom.reused(); }), 150);
    EXPECT_EQ(parade.bodies.shadowAtlas().tilesDrawn(), 0U);

    // At zoom 1 a pan of 3 leaves the shadow tiles valid, while half a unit shifts the shadows
    // within their pixels and all 150 are drawn anew. The geometry repeats only its position stage
    // in both cases.
    for (const auto& [pan, tiles] : {std::pair{3.0F, 0U}, {0.5F, 150U}}) {
        parade.local.view->camera.x += pan;
        parade.draw();
        EXPECT_EQ(parade.count([](const UnitGeom& geom) { return geom.ran == stage::position; }), 150);
        EXPECT_EQ(parade.bodies.shadowAtlas().tilesDrawn(), tiles);
    }
}

// Changes one thing after another while frames are drawn, then compares the last cached picture
// with one made after all render targets were dropped. A change that some cache had missed would
// show as differing pixels.
TEST(Bodies, NoCacheGoesStale) {
    Parade parade("opengl", 0);
    parade.addBlock("tareng", 60, 12, 44);
    parade.addBlock("tarrad", 4, 4, 90, 1, 170);
    parade.settle();
    sim::World& world = parade.local.world();
    // Takes the ids at 0, 7 and so on up to 49, all within the first block, so the four tarrad get
    // no orders.
    for (int i = 0; i < 8; ++i) sim::orders::order(world, parade.ids[i * 7], centre.x, centre.z + 200, false);
    for (int frame = 0; frame < 100; ++frame) {
        parade.local.play(1);
        if (frame == 20) parade.local.lookAt(centre, 0.5F);
        if (frame == 40) parade.local.lookAt({centre.x + 7.3F, centre.z}, 0.9F);
        // Switches the filter at frame 60 and back at 70, so both directions have to refresh what
        // was made with the other filter.
        if (frame == 60 || frame == 70) parade.local.stage().art.setTextureFilter(frame == 60 ? 1 : 0);
        if (frame == 80) world.unit(parade.ids[3])->heading += 9000;
        if (frame == 90) parade.local.view->viewer.seats.playerColorIndex[0] = 5;
        parade.draw();
    }
    const Bytes cached = parade.draw();
    EXPECT_TRUE(parade.arenaPlan().placed());
    parade.bodies.invalidateRenderTargets();
    // A shadow's edge may round the other way in another place of the atlas.
    EXPECT_LE(test::differingPixels(cached, parade.draw()), 20U);
    // All 60 + 4 units ran every stage, which proves that the second picture did not come from
    // kept geometry.
    EXPECT_EQ(parade.count([](const UnitGeom& geom) { return geom.ran == stage::all; }), 64);
}

TEST(Bodies, AShadowThatChangesAloneLeavesNothingOfItsOldShape) {
    Parade parade;
    parade.addBlock("tartnk", 6, 3, 90);
    parade.settle();
    for (int turn = 0; turn < 8; ++turn) {
        parade.local.world().unit(parade.ids[4])->heading += 5000;
        parade.local.play(1);
        parade.draw();
        // The first draw fills the atlas with all six tiles; after that only the unit that was
        // turned may cost one.
        EXPECT_EQ(parade.bodies.shadowAtlas().tilesDrawn(), turn == 0 ? 6U : 1U);
    }
    const Bytes turned = parade.draw();
    parade.bodies.invalidateRenderTargets();
    EXPECT_LE(test::differingPixels(turned, parade.draw()), 5U);
}

TEST(Bodies, FarUnitsBecomeImpostorsThatLookLikeThem) {
    Parade parade;
    parade.addBlock("tareng", 300, 20, 44);
    parade.settle(0.4F);
    // Selected units are drawn in full even at this zoom, which gives the picture to compare with
    // and no bakes.
    parade.selection = parade.ids;
    const Bytes inFull = parade.draw();
    EXPECT_EQ(parade.bodies.distantModels().counts().bakes, 0U);

    parade.selection.clear();
    // One draw bakes at most 128 pictures, so 300 units take 128 + 128 + 44, and the fourth draw
    // finds nothing left to do.
    for (const std::size_t bakes : {128, 128, 44, 0}) {
        parade.draw();
        EXPECT_EQ(parade.bodies.distantModels().counts().bakes, bakes);
    }
    EXPECT_EQ(parade.bodies.distantModels().counts().hits, 300U);
    // A picture is filtered once more than a body, but it must lie in the same place.
    EXPECT_LT(test::differingPixels(inFull, parade.draw(), 100), 300U * 12);

    parade.window.clock.advance(std::chrono::milliseconds(10));
    parade.local.view->camera.x += 5;
    parade.draw();
    EXPECT_EQ(parade.count([](const UnitGeom& geom) { return geom.distant() && geom.impostor.texture; }),
              300);
    // Selecting the units again and moving the camera back restores the first scene, so the result
    // must match it exactly.
    parade.selection = parade.ids;
    parade.local.view->camera.x -= 5;
    EXPECT_EQ(test::differingPixels(inFull, parade.draw()), 0U)
        << "stages that were put off must be made up for";
}

TEST(Bodies, APictureServesForeverWhileItIsTrueAndElseForAFifteenthOfASecond) {
    Parade parade;
    parade.addBlock("tareng", 300, 20, 44);
    parade.settle(0.4F);
    const auto draw = [&] {
        parade.draw();
        const DistantModels::Counts& counts = parade.bodies.distantModels().counts();
        return std::array{counts.bakes, counts.hits, counts.staleReuses};
    };
    for (int frame = 0; frame < 4; ++frame) draw();
    parade.window.clock.advance(std::chrono::seconds(1));
    parade.local.view->camera.x += 5.3F;
    using Counts = std::array<std::size_t, 3>;
    EXPECT_EQ(draw(), (Counts{0, 300, 0})) << "they only move";
    // The pictures are over a second old when the units first turn, so none may be reused: 128 are
    // baked and the other 172 appear in no count. In the next round those 128 are young enough to
    // serve although they are out of date, and 128 more are baked.
    for (const auto& [pauseMs, expected] :
         {std::pair{0, Counts{128, 0, 0}}, {0, Counts{128, 0, 128}}, {30, Counts{128, 0, 128}}}) {
        for (const std::int32_t id : parade.ids) parade.local.world().unit(id)->heading += 3000;
        parade.window.clock.advance(std::chrono::milliseconds(pauseMs));
        parade.local.play(1);
        EXPECT_EQ(draw(), expected);
    }
    parade.local.play(10);
    // Draws until a frame bakes nothing, so that the picture taken next shows finished impostors.
    while (draw()[0] > 0) {}
    const Bytes distant = parade.draw();
    parade.selection = parade.ids;
    EXPECT_LT(test::differingPixels(parade.draw(), distant, 100), 300U * 12);
}

TEST(Bodies, AFarUnitAtRestLooksExactlyLikeItsBodyWhereverTheCameraStops) {
    Parade parade;
    parade.addBlock("tareng", 120, 12, 44);
    parade.settle(0.4F);
    for (const float pan : {0.0F, 0.33F, 0.46F}) {
        parade.selection.clear();
        parade.local.view->camera.pan(pan, -pan);
        for (int frame = 0; frame < 4; ++frame) parade.draw();
        const Bytes distant = parade.draw();
        // Without this check the comparison could pass by setting bodies against bodies.
        EXPECT_EQ(parade.count([](const UnitGeom& geom) { return geom.impostor.texture != nullptr; }), 120);
        parade.selection = parade.ids;
        // An edge on a pixel's centre may round the other way in a tile.
        EXPECT_LE(test::differingPixels(parade.draw(), distant, 8), 120U) << "panned by " << pan;
    }
}

TEST(Bodies, WithoutVideoMemoryTheShadowsAreDrawnDirectly) {
    Parade parade;
    parade.addBlock("tareng", 20, 5, 50);
    parade.settle();
    parade.local.view->camera.pan(0.3F, 0.3F);  // window and target round an edge on a pixel's centre apart
    const Bytes fromAtlas = parade.draw();
    parade.window.gpu.budget.configure(1);
    // Drops the targets made under the larger budget; otherwise the atlas could go on serving from
    // memory it already has.
    parade.bodies.invalidateRenderTargets();
    parade.draw();
    const Bytes direct = parade.draw();
    EXPECT_EQ(parade.bodies.shadowAtlas().status(), "VRAM budget reached");
    EXPECT_EQ(parade.arenaPlan().result, ArenaResult::NoRoom);

    // Direct shadows are darker where faces overlap, but they cover the same ground.
    std::size_t disagreeing = 0;
    // Steps over four bytes a pixel. The background was cleared to red 200, so a pixel counts when
    // just one of the pictures still shows that value there.
    for (std::size_t red = 0; red < direct.size(); red += 4)
        disagreeing += (direct[red] == 200) != (fromAtlas[red] == 200);
    EXPECT_LT(disagreeing, 100U);
}

}  // namespace
}  // namespace vh::client
