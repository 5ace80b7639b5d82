#include "client/bodies/nanoframe.h"

#include "client/art/model_textures.h"

#include <gtest/gtest.h>
#include <numeric>

namespace vh::client {
namespace {

// A wall in palette colour 12 that faces the viewer. The colour of every palette index is its own number.
struct Nanoframe : testing::Test {
    Nanoframe() {
        std::iota(palette.rgba.begin(), palette.rgba.end(), 0U);
        paint.frames.emplace_back();
        paint.flatColour = 12;
        mesh.pieces = {{"wall", -1, {}, 0, 4, 0, 1}};
        mesh.vertices = {{0, 100, 0}, {20, 100, 0}, {20, 0, 0}, {0, 0, 0}};
        mesh.faces = {{&paint, 0, 2}};
        mesh.triangles = {{{0, 1, 2}, 1}, {{0, 2, 3}, 2}};
    }

    void build(float buildLeft) {
        PosedMesh posed;
        poseMesh(mesh, {-1}, {}, {}, posed);
        NanoRaster().build(mesh, posed, {.heightBias = 50, .buildLeft = buildLeft}, palette, {}, image);
    }
    std::uint32_t at(int x, int height) const {
        return image.pixels.at((50 - height / 2) * image.rect.w + x);
    }

    GamePalette palette;
    ModelTexture paint;
    Mesh mesh;
    NanoImage image;
};

TEST_F(Nanoframe, FillsAndThenRevealsTheModelFromTheBottomUp) {
    constexpr std::uint32_t clear = 0, fill = 165, edge = 169, own = 12;
    const struct {
        float buildLeft;
        std::uint32_t low, high;
    } cases[] = {
        {1, clear, clear}, {0.655F, fill, clear}, {0.45F, fill, fill}, {0.32F, own, fill}, {0, own, own}};
    for (const auto& [buildLeft, low, high] : cases) {
        build(buildLeft);
        EXPECT_EQ(at(10, 10), low) << buildLeft;
        EXPECT_EQ(at(10, 90), high) << buildLeft;
        EXPECT_EQ(at(0, 50), edge) << buildLeft;
    }
}

TEST_F(Nanoframe, AHugeModelGetsABoundedImage) {
    mesh.vertices = {
        {-32000, 32000, 32000}, {32000, 32000, 32000}, {32000, NAN, -32000}, {-32000, -1e30F, -32000}};
    build(0);
    EXPECT_EQ(image.pixels.size(), 1024U * 1024);
}

}  // namespace
}  // namespace vh::client
