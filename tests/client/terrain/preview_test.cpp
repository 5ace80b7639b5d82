#include "client/terrain/big_map_view.h"
#include "demo/writers/gaf.h"
#include "demo/writers/model.h"
#include "tests/support/client/noise_map.h"
#include "tests/support/ui/surface.h"

#include <gtest/gtest.h>

namespace vh::featureart {
namespace {

constexpr std::uint8_t stoneShade = 200;

// A level square round the origin.
Bytes slab(double side) {
    demo::Piece root;
    const double half = side / 2;
    root.points = {{-half, 0, -half}, {half, 0, -half}, {half, 0, half}, {-half, 0, half}};
    root.faces = {{{0, 1, 2, 3}, {"", stoneShade}}};
    return demo::writeModel(root);
}

hpi::Vfs artData() {
    demo::GafFrame stone;
    stone.picture = demo::Canvas(16, 16, stoneShade);
    return test::dataSet({{"palettes/palette.pal", test::noisePalette()},
                          {"anims/rocks.gaf", demo::writeGaf({{"Rock", {stone}}})},
                          {"objects3d/slab.3do", slab(20)},
                          {"objects3d/vast.3do", slab(2000)},
                          {"features/all/rocks.tdf", "[Rock]{filename=ROCKS;seqname=rock;}"}});
}

TEST(FeaturePictures, FallBackFromSpriteToModelToFootprint) {
    const hpi::Vfs data = artData();
    Painter painter(data);
    using enum Picture::Kind;
    const struct {
        Def def;
        Picture::Kind kind;
        int width, originX;
    } cases[] = {
        {{"rocks", "rock", "slab"}, Sprite, 16, 0},        {{"rocks", "other", "slab", 2, 2}, Model, 21, -6},
        {{"missing", "rock", "", 3, 1}, Footprint, 48, 0}, {{"", "", "vast"}, Footprint, 16, 0},
        {{"", "", "vast", 2'000'000'000, 1}, None, 0, 0},  {{"rocks", "", ""}, None, 0, 0},
    };
    for (const auto& [def, kind, width, originX] : cases) {
        const Picture picture = painter.image(def);
        EXPECT_EQ(std::tuple(picture.kind, picture.width, picture.originX), std::tuple(kind, width, originX))
            << def.filename << " " << def.object;
        EXPECT_EQ(picture.pixels.size(), 4U * picture.width * picture.height);
    }
    EXPECT_EQ(painter.image({"", "", "slab"}).pixels[4 * (10 * 21 + 10)], test::noiseColour(stoneShade).r);
}

TEST(BigMapView, ShowsTheWholeMapWithItsFeaturesInPlace) {
    constexpr std::uint8_t corner = 100;
    tnt::Map map = test::noiseMap(16, 16, 2);
    std::ranges::fill(map.tileMap, 0);
    map.tileMap.back() = 1;
    std::fill_n(map.tileGfx.begin() + tnt::tilePixels, tnt::tilePixels, corner);
    map.heights.resize(32 * 32);
    map.featureAt.assign(32 * 32, tnt::noFeature);
    map.featureAt[20 * 32 + 28] = 0;
    map.featureNames = {"ROCK"};

    test::Surface surface(400, 256);
    client::BigMapView preview(surface.gpu, surface.clock, std::make_unique<hpi::Vfs>(artData()), map);
    EXPECT_TRUE(preview.draw({0, 0, 0, 256}).empty());
    Rect used;
    while (!preview.settled()) used = preview.draw({0, 0, 400, 256});
    EXPECT_EQ(used, Rect(72, 0, 256, 256));
    EXPECT_EQ(surface.countOther(test::noiseColour(corner), {312, 240, 16, 16}), 0);
    EXPECT_EQ(surface.countOther(test::noiseColour(stoneShade), {72 + 28 * 8 + 1, 20 * 8 + 1, 6, 6}), 0);
}

}  // namespace
}  // namespace vh::featureart
