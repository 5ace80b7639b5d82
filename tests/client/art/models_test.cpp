#include "client/art/game_art.h"
#include "client/art/model_view.h"
#include "client/scene/sprites.h"
#include "data/archives/installation.h"
#include "demo/writers/gaf.h"
#include "demo/writers/model.h"
#include "sim/types/unit_type.h"
#include "tests/support/data_set.h"
#include "tests/support/temp_folder.h"
#include "tests/support/ui/surface.h"

#include <gtest/gtest.h>
#include <numbers>

namespace vh::client {
namespace {

// Index i is the colour (i, 255 - i, 7), and shade row r adds r to an index.
std::vector<test::DataFile> paletteFiles() {
    Bytes palette, shades;
    for (int i = 0; i < 256; ++i)
        palette.insert(palette.end(), {std::uint8_t(i), std::uint8_t(255 - i), 7, 0});
    for (int i = 0; i < 32 * 256; ++i) shades.push_back(std::uint8_t(i % 256 + i / 256));
    return {{"palettes/palette.pal", palette}, {"palettes/palette.shd", shades}};
}

SDL_Color colourOf(int index) { return {Uint8(index), Uint8(255 - index), 7, 255}; }

demo::GafSequence sequence(const char* name, std::initializer_list<int> indices, bool repeats = true) {
    demo::GafSequence result{name, {}, repeats};
    for (const int index : indices) result.frames.push_back({demo::Canvas(8, 8, std::uint8_t(index))});
    return result;
}

hpi::Vfs fixtureData() {
    demo::GafSequence holed = sequence("holed", {60});
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 4; ++x) holed.frames[0].picture.at(x, y) = 5;
    auto files = paletteFiles();
    files.emplace_back(
        "textures/logos.gaf",
        demo::writeGaf({sequence("Plain", {99}),
                        sequence("sidelogo", {100, 101, 102, 103, 104, 105, 106, 107, 108, 109})}));
    files.emplace_back("textures/broken.gaf", "no picture");
    files.emplace_back("textures/walls.gaf",
                       demo::writeGaf({sequence("plain", {40}), sequence("blink", {50, 51}), holed}));
    files.emplace_back("anims/tree.gaf",
                       demo::writeGaf({sequence("Oak", {30, 31, 32}), sequence("oakshade", {33})}));
    Bytes endless = demo::writeGaf({sequence("small", {30}), sequence("huge", {30})});
    setU32(endless, u32At(endless, u32At(endless, 16) + 40), 0xFFFFFFFF);  // its width and height
    files.emplace_back("anims/endless.gaf", endless);
    files.emplace_back("features/a.tdf", "[Oak]{filename=none;}");
    files.emplace_back("features/b.TDF",
                       "[OAK]{filename=Tree;seqname=oak;seqnameshad=oakshade;seqnamedie=oak;}");
    files.emplace_back("objects3d/broken.3do", "no model");
    demo::Piece hull;
    hull.points = {{-40, 0, -40}, {40, 0, -40}, {40, 0, 40}};
    hull.faces = {{{0, 1, 2}, {}}};
    files.emplace_back("objects3d/hull.3do", demo::writeModel(hull));
    return test::dataSet(files);
}

// A level square of side 20 that faces up.
tdo::Object square(const char* name, const char* texture, float height = 0) {
    tdo::Object piece;
    piece.name = name;
    piece.vertices = {-10, height, 10, 10, height, 10, 10, height, -10, -10, height, -10};
    piece.primitives = {{12, texture, {0, 1, 2, 3}}};
    return piece;
}

struct Models : testing::Test {
    SDL_Color drawn(const tdo::Object& model, std::size_t colour = 0, Pose pose = {}) {
        surface.gpu.clear(test::opaqueBlack);
        art.painter.draw(art.painter.build(art.meshOf(model), {{}, pose, 0, colour, {{32, 32}, 2}}));
        return surface.pixel(36, 26);
    }

    test::Surface surface{64, 64};
    hpi::Vfs vfs = fixtureData();
    GameArt art{surface.gpu, vfs};
};

TEST(PieceTransforms, FollowTheScriptsSigns) {
    cob::PieceState state;
    state.position = {1, 2, 3};
    state.angle = {0, std::numbers::pi_v<float> / 2, 0};
    const ModelPoint moved = scriptTransform({}, {10, 10, 10}, &state)({1, 0, 0});
    EXPECT_NEAR(moved.x, 9, 1e-5);
    EXPECT_NEAR(moved.y, 12, 1e-5);
    EXPECT_NEAR(moved.z, 8, 1e-5);
    EXPECT_NEAR(modelBodyTransform(0x4000, 0)({0, 0, 1}).y, 1, 1e-5);
    EXPECT_NEAR(modelBodyTransform(0, 0xC000)({1, 0, 0}).y, 1, 1e-5);
}

TEST(ShadeLevels, RunFromFacingAwayToFacingTheLight) {
    const std::pair<ModelPoint, int> cases[] = {
        {{0, 1, 0}, 20}, {{0, 0, -3}, 11}, {{0, -1, 0}, 5}, {{0, 0, 0}, 5}, {{NAN, 1, 0}, 5}};
    for (const auto& [normal, level] : cases) EXPECT_EQ(retailModelShadeLevel(normal), level);
}

TEST_F(Models, AFaceFindsItsPaint) {
    EXPECT_EQ(drawn(square("a", "PLAIN")), colourOf(40)) << "the logos file gives way";
    EXPECT_EQ(drawn(square("a", "")), colourOf(12));
    EXPECT_EQ(drawn(square("a", "nowhere")), colourOf(209));
    EXPECT_EQ(drawn(square("a", "sidelogo"), 7), colourOf(107));
    EXPECT_EQ(drawn(square("aGP", "plain")), test::opaqueBlack);
}

TEST_F(Models, HigherFacesCoverLowerOnesAndHiddenPiecesKeepTheirChildren) {
    tdo::Object model = square("roof", "plain", 2);
    model.children.push_back(square("Floor", ""));
    EXPECT_EQ(drawn(model), colourOf(40));

    const std::string names[] = {"floor", "roof"};
    std::array<cob::PieceState, 2> states;
    states[1].visible = 0;
    EXPECT_EQ(drawn(model, 0, {names, states}), colourOf(12));
}

TEST_F(Models, BrokenFacesCostOnlyThemselves) {
    tdo::Object model = square("a", "");
    model.selectionPrimitive = 77;
    model.primitives.push_back({1, "", {0, 1, 2, 999}});
    model.primitives.push_back({1, "", {999, 1, 2, 3}});
    model.primitives.push_back({1, "", {0, 1}});
    model.primitives.push_back({1, "plain", {0, 1, 2}});  // textured without four corners
    model.primitives.push_back({1, "", {2, 1, 0}});       // faces away
    EXPECT_EQ(art.painter.build(art.meshOf(model), {}).vertices.size(), 9U);
}

TEST_F(Models, TexturesAnimateOnlyOnPiecesThatAreNotCached) {
    const std::string names[] = {"lamp"};
    std::array<cob::PieceState, 1> states;
    EXPECT_EQ(drawn(square("lamp", "blink")), colourOf(50));
    art.beginFrame(2);
    EXPECT_EQ(drawn(square("lamp", "blink"), 0, {names, states}), colourOf(50));
    states[0].cache = 0;
    EXPECT_EQ(drawn(square("lamp", "blink"), 0, {names, states}), colourOf(51));
    art.beginFrame(4);
    EXPECT_EQ(drawn(square("lamp", "blink"), 0, {names, states}), colourOf(50));
}

TEST_F(Models, ABuildingsRoofAndWallTakeTheirRowsOfTheShadeTable) {
    tdo::Object wall = square("wall", "plain");
    wall.vertices = {-10, 20, 0, 10, 20, 0, 10, -20, 0, -10, -20, 0};
    const Mesh roofMesh = art.meshOf(square("roof", "plain")), wallMesh = art.meshOf(wall);
    art.beginFrame(0);
    for (const auto& [mesh, row] : {std::pair{&roofMesh, 20}, {&wallMesh, 11}}) {
        art.sheets.preparePaletteTextures(*mesh);
        PosedMesh posed;
        poseMesh(*mesh, {-1}, {}, {{1, 0, 0, 0, 1, 0, 0, 0, 1}, {32, 0, -32}}, posed);
        std::vector<Tri> tris;
        collectTriangles(*mesh, posed, {art.atlas.atlasFor(0), 0, true}, tris);
        for (const Tri& tri : tris) art.sheets.drawModelRun(tri.texture, tri.verts);
        EXPECT_EQ(surface.pixel(35, 27), colourOf(40 + row));
    }
}

TEST_F(Models, AShadowDarkensTheGroundButNotThroughHoles) {
    const auto drawShadow = [&](const char* texture) {
        const ModelPlacement placement{{}, {}, 0, 0, {{32, 32}, 2}};
        DrawList list;
        addShadow(list, art.painter.buildShadow(art.meshOf(square("a", texture)), placement),
                  placement.place);
        SDL_SetRenderDrawBlendMode(surface.gpu.renderer(), SDL_BLENDMODE_BLEND);
        for (const DrawOp& op : list.ops) renderTriangles(surface.gpu, op.texture, list.trianglesOf(op));
    };
    for (const char* texture : {"plain", "holed"}) {
        surface.gpu.clear(pureWhite);
        drawShadow(texture);
        EXPECT_EQ(surface.pixel(44, 26), (SDL_Color{140, 140, 140, 255})) << texture;
        EXPECT_EQ(surface.pixel(18, 26).r, texture[0] == 'h' ? 255 : 140) << texture;
    }
    surface.gpu.clear({200, 0, 0, 255});
    drawShadow("plain");
    EXPECT_EQ(surface.pixel(44, 26).g, 0) << "an upright rectangle must not become a grey plate";
}

TEST_F(Models, ThePagesHoldWhatLoadedModelsName) {
    const Mesh plain = art.meshOf(square("a", "plain")), logo = art.meshOf(square("a", "sidelogo"));
    const auto runsOf = [&](const Mesh& mesh, std::size_t colour) {
        return art.painter.build(mesh, {{}, {}, 0, colour, {{32, 32}, 2}}).runs.at(0).texture;
    };
    EXPECT_NE(runsOf(plain, 3), art.atlas.atlasFor(3)) << "nothing has asked for it yet";
    art.atlas.want(plain);
    art.beginFrame(0);
    SDL_Texture* const page = art.atlas.atlasFor(3);
    EXPECT_EQ(runsOf(plain, 3), page);
    EXPECT_NE(runsOf(logo, 3), page);

    art.atlas.want(logo);  // joins a page that is painted already
    art.beginFrame(1);
    EXPECT_EQ(art.atlas.atlasFor(3), page);
    EXPECT_EQ(runsOf(logo, 3), page);
    EXPECT_EQ(drawn(square("a", "sidelogo"), 3), colourOf(103));
    EXPECT_EQ(drawn(square("a", "plain"), 3), colourOf(40));
}

TEST_F(Models, WhatIsMissingOrBrokenIsNull) {
    EXPECT_EQ(art.loadVisual("broken"), nullptr);
    EXPECT_EQ(art.modelIconTex("missing", 0, IconView::Tilted), nullptr);
    EXPECT_EQ(art.iconFor("missing"), nullptr);
    EXPECT_EQ(art.effectFor("tree:elm"), nullptr);
    EXPECT_EQ(art.effectFor("missing"), nullptr);
    EXPECT_EQ(art.effectFor("endless:small"), nullptr) << "such a file is refused as a whole";
    EXPECT_EQ(art.effectFor("tree:OAK")->frames.size(), 3U);
}

// The mouse would miss a unit whose model has another name than the unit.
TEST_F(Models, AUnitIsAsLargeAsTheModelThatItsFileNames) {
    sim::UnitType tank;
    tank.name = "tank";
    tank.modelName = "hull";
    const Visual* const hull = art.loadVisual("hull");
    ASSERT_TRUE(hull);
    EXPECT_EQ(&art.unitHitBox(tank), &hull->hitBox);
    EXPECT_EQ(&art.unitRingBox(tank), &hull->ringBox);
}

TEST_F(Models, AFeatureStandsStillUnlessItDies) {
    const tdf::Node& oak = art.featureDefs().at("oak");
    const FeatArt *standing = art.featureArtFor(oak), *dying = art.featureArtFor(oak, FeatureLook::Dying);
    ASSERT_TRUE(standing && dying);
    EXPECT_EQ(standing->frames.size(), 1U);
    EXPECT_TRUE(standing->loops && !standing->shadowFrames.empty() && standing->hitMasks[0].covers(7, 7));
    EXPECT_EQ(dying->frameEnds, (std::vector<std::int32_t>{2, 4, 6}));
    EXPECT_FALSE(dying->loops || !dying->shadowFrames.empty());
    EXPECT_EQ(art.featureArtFor(oak, FeatureLook::Burning), nullptr);
}

TEST_F(Models, TheWorldFilterDoesNotFlickerAtItsThreshold) {
    art.setTextureFilter(7);
    for (const auto& [zoom, filtered] :
         {std::pair{1.45F, false}, {1.6F, true}, {1.45F, true}, {1.39F, false}})
        EXPECT_EQ(art.updateWorldFilter(zoom), filtered) << zoom;
}

TEST(DemoModels, HaveIconsAndBoxesAndGiveAllTheirMemoryBack) {
    test::Surface surface(200, 200);
    const hpi::Vfs vfs = hpi::mountRetailRoot(test::demoInstallation(), {}, {});
    {
        GameArt art(surface.gpu, vfs);
        sim::UnitType type;
        type.modelName = "tarsol";
        EXPECT_EQ(art.unitHitBox(type).w, defaultHitBox.w);
        const SDL_Rect port{10, 10, 100, 100};
        SDL_RenderSetViewport(surface.gpu.renderer(), &port);
        SDL_RenderCopy(surface.gpu.renderer(), art.modelIconTex("tarsol", 1, IconView::Tilted), nullptr,
                       nullptr);
        surface.gpu.resetState();
        EXPECT_GT(surface.countOther(test::opaqueBlack, {10, 10, 100, 100}), 2000);
        EXPECT_EQ(surface.countOther(test::opaqueBlack, {110, 0, 90, 200}), 0)
            << "the viewport outlives the icon's target";
        EXPECT_GT(art.unitHitBox(type).w, 50);
    }
    EXPECT_EQ(surface.gpu.budget.bytes(), 0U);
}

TEST(DemoModels, AGhostShowsNoFlashAtItsMuzzle) {
    test::Surface surface(8, 8);
    const hpi::Vfs vfs = hpi::mountRetailRoot(test::demoInstallation(), {}, {});
    GameArt art(surface.gpu, vfs);
    sim::UnitType type;
    type.script = std::make_shared<cob::File>(cob::load(vfs.read("scripts/tarlit.cob"), "tarlit.cob"));
    const Pose pose = art.poseOfNew(type);
    ASSERT_TRUE(pieceFor(pose, "flare") && pieceFor(pose, "barrel"));
    EXPECT_FALSE(pieceFor(pose, "flare")->visible);
    EXPECT_TRUE(pieceFor(pose, "barrel")->visible);
}

TEST(ModelViewer, FitsAModelIntoItsOutputAndCanBeCancelled) {
    test::Surface surface(200, 100);
    const hpi::Vfs vfs = hpi::mountRetailRoot(test::demoInstallation(), {}, {});
    ModelView::Asset asset = ModelView::loadAsset(vfs, "TARRAD");
    EXPECT_TRUE(asset.script && asset.missingTextures.empty());
    ModelView(surface.gpu, std::move(asset)).draw(surface.size(), 0);
    EXPECT_GT(surface.countOther(test::opaqueBlack, {60, 9, 80, 82}), 500);
    EXPECT_EQ(surface.countOther(test::opaqueBlack, {0, 0, 200, 9}), 0);

    const std::atomic<bool> cancel = true;
    EXPECT_THROW(ModelView::loadAsset(vfs, "tarrad", &cancel), std::runtime_error);
}

TEST(ModelViewer, ShowsLooseFilesAndRunsAnyFunctionOfTheScript) {
    const hpi::Vfs vfs = hpi::mountRetailRoot(test::demoInstallation(), {}, {});
    const test::TempFolder folder;
    const auto unpack = [&](const std::string& path) { return folder.write(path, vfs.read(path)); };
    for (const std::string& path : vfs.list("textures")) unpack(path);
    ModelView::Files files;
    files.model = unpack("objects3d/tarrad.3do");
    files.textureFolder = folder.path / "textures";
    files.palette = unpack("palettes/palette.pal");
    files.script = unpack("scripts/tarrad.cob");

    const auto picture = [&](const char* function) {
        test::Surface surface(200, 100);
        files.function = function;
        ModelView view(surface.gpu, files);
        view.advance(0.5F);
        view.draw(surface.size(), 0);
        EXPECT_GT(surface.countOther(test::opaqueBlack, {0, 0, 200, 100}), 500);
        return surface.pixels();
    };
    EXPECT_NE(picture("Activate"), picture("Create")) << "the dish turns";
}

}  // namespace
}  // namespace vh::client
