#include "client/gl/palette_indexed.h"
#include "tests/support/game/gl_window.h"
#include "tests/support/ui/surface.h"
#include "ui/gfx/shapes.h"

#include <gtest/gtest.h>
#include <random>

namespace vh::client {
namespace {

Bytes noise(std::size_t bytes) {
    std::mt19937 random(7);
    Bytes result(bytes);
    for (std::uint8_t& byte : result) byte = static_cast<std::uint8_t>(random());
    return result;
}

struct OwnDraws : testing::Test {
    OwnDraws() {
        texture.upload(noise(4 * 16 * 16));
        SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_BLEND);
        for (int i = 0; i < 100; ++i) pushQuad(quads, i % 10 * 13, i / 10 * 11, 16, 16, {255, 200, 100, 230});
    }

    Bytes picture(float scale, auto&& draw) {
        window.gpu.clear({9, 40, 9, 255});
        const SDL_Rect port{5, 3, 120, 100}, clip{4, 4, 100, 80};
        SDL_RenderSetScale(window.gpu.renderer(), scale, scale);
        SDL_RenderSetViewport(window.gpu.renderer(), &port);
        SDL_RenderSetClipRect(window.gpu.renderer(), &clip);
        draw();
        fill(window.gpu, {0, 0, 10, 10},
             {200, 0, 0, 128});  // shows that the renderer still finds its own state
        return window.pixels();
    }

    test::GlWindow window{"opengl", {256, 256}};
    GeometrySubmit submit{window.gpu};
    Texture texture = window.gpu.create(16, 16);
    Vertices quads;
};

TEST_F(OwnDraws, LookLikeTheRenderersFromClientArraysAndFromAKeptBuffer) {
    for (const float scale : {1.0F, 2.0F}) {
        const Bytes plain = picture(scale, [&] { submit.draw(texture.get(), quads, {false, 0, {3, 2}}); });
        for (int repeat = 0; repeat < 3; ++repeat)
            EXPECT_EQ(
                test::differingPixels(plain, picture(scale,
                                                     [&] {
                                                         submit.draw(texture.get(), quads, {true, 5, {3, 2}});
                                                     })),
                0U);
    }
    EXPECT_EQ(submit.nativeDraws(), 6U);
    EXPECT_EQ(submit.uploads(), 1U);
    picture(1.5F, [&] { EXPECT_TRUE(submit.draw(texture.get(), quads)); });
    EXPECT_EQ(submit.nativeDraws(), 6U);
}

TEST_F(OwnDraws, LoseNoRectangleThatTheRendererHasJustBeenGiven) {
    constexpr SDL_FPoint triangle[] = {{0, 0}, {9, 0}, {0, 9}};
    window.gpu.clear({9, 40, 9, 255});
    fill(window.gpu, {100, 100, 20, 20}, {200, 0, 0, 255});
    ASSERT_TRUE(submit.drawBlack(triangle));
    EXPECT_EQ(window.pixels()[4 * (110 * 256 + 110)], 200);
}

TEST_F(OwnDraws, APassPutsBackAllThatItSwitches) {
    PaletteIndexedGL indexed(window.gpu, submit);
    NativePassGL pass(submit);
    ASSERT_TRUE(pass.ready() && indexed.ready(noise(4 * 32 * 256)));
    const PassMaterial plain = pass.plainMaterial(texture.get()), page = indexed.createPage()->material();
    PassMaterial premultiplied = plain;
    premultiplied.premultiplied = true;

    pass.checking = true;
    ASSERT_TRUE(pass.begin(texture.get(), plain));
    for (const PassMaterial& material : {plain, page, premultiplied}) pass.use(material).draw(quads);
    pass.end();
    EXPECT_EQ(pass.counts().checks, 1U);
    EXPECT_EQ(pass.lastMismatch(), "");

    const GLStateSnapshot before = GLStateSnapshot::capture(submit.gl());
    submit.gl().PixelStorei(GL_UNPACK_ALIGNMENT, 8);
    EXPECT_EQ(before.differences(GLStateSnapshot::capture(submit.gl()), 0), "unpack_alignment: 1 -> 8");
}

TEST_F(OwnDraws, ARendererInAnUnknownStateTurnsPassesOff) {
    NativePassGL pass(submit);
    ASSERT_TRUE(pass.ready());
    const PassMaterial material = pass.plainMaterial(texture.get());
    SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_ADD);
    EXPECT_FALSE(pass.plainMaterial(texture.get()));
    EXPECT_FALSE(pass.begin(texture.get(), material));
    EXPECT_FALSE(pass.ready());
}

TEST_F(OwnDraws, TheIndexedProgramFindsALateSheetAndItsShade) {
    PaletteIndexedGL indexed(window.gpu, submit);
    const Bytes colours = noise(4 * 32 * 256), opaque(16, 255);
    ASSERT_TRUE(indexed.ready(colours));
    PaletteIndexedGL::Page& page = *indexed.createPage();
    constexpr int sheet = 5000;
    for (int i = 0; i <= sheet; ++i)
        ASSERT_EQ(page.addSheet({i % 256 * 8, i / 256 * 10}, {2, 2, Bytes(4, std::uint8_t(i)), opaque}), i);

    // The middle of the cell in column 2 and row 1, which is shade row 11.
    const SDL_FPoint tag = sheets::coordinateTag(sheet);
    for (SDL_Vertex& vertex : quads)
        vertex = {vertex.position,
                  pureWhite,
                  {tag.x + (sheet % 256 * 8 + 5) / 2048.0F, tag.y + (sheet / 256 * 10 + 3) / 2048.0F}};
    for (const bool bilinear : {false, true}) {
        page.bilinear = bilinear;
        const Bytes pixels = picture(1, [&] { EXPECT_TRUE(submit.draw(page, texture.get(), quads)); });
        for (int channel = 0; channel < 3; ++channel)
            EXPECT_EQ(pixels[4 * (50 * 256 + 50) + channel], colours[4 * (11 * 256 + sheet % 256) + channel]);
    }
}

// The building of a mod, or an honest one seen from near. Only one corner of its page is its own.
TEST(SoftwareRenderer, DrawsFacesOfAnySizeFromTheirOwnTexels) {
    constexpr int side = 2048, first = 2000;
    constexpr SDL_Color own{200, 90, 20, 255};
    test::Surface surface(480, 270);
    const Texture page = surface.gpu.create(side, side);
    const std::uint8_t ink[] = {own.r, own.g, own.b, own.a};
    Bytes texels(4 * side * side);
    for (int y = first; y < side; ++y)
        for (int x = first; x < side; ++x) std::ranges::copy(ink, &texels[4 * (y * side + x)]);
    page.upload(texels);
    SDL_SetTextureBlendMode(page.get(), SDL_BLENDMODE_BLEND);

    constexpr float from = 0.98F, to = 0.999F;
    for (const float reach : {400.0F, 1e5F, 1e9F}) {
        const SDL_Vertex corners[] = {{{-reach, -reach}, pureWhite, {from, from}},
                                      {{3 * reach, -reach}, pureWhite, {to, from}},
                                      {{3 * reach, 3 * reach}, pureWhite, {to, to}},
                                      {{-reach, 3 * reach}, pureWhite, {from, to}}};
        const auto drawn = [&](std::initializer_list<int> order) {
            Vertices face;
            for (const int corner : order) face.push_back(corners[corner]);
            surface.gpu.clear(test::opaqueBlack);
            renderTriangles(surface.gpu, page.get(), face);
            return surface.count(own);
        };
        EXPECT_EQ(drawn({0, 1, 2, 0, 2, 3}), 480 * 270) << "an upright rectangle of " << reach;
        EXPECT_EQ(drawn({0, 1, 3}), 480 * 270) << "a triangle of " << reach;
    }
}

}  // namespace
}  // namespace vh::client
