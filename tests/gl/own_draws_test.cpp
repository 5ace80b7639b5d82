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

TEST(SoftwareRenderer, SurvivesFacesOfAnySize) {
    test::Surface surface(480, 270);
    const Texture page = surface.gpu.create(2048, 2048);
    SDL_SetTextureBlendMode(page.get(), SDL_BLENDMODE_BLEND);
    constexpr SDL_Color grey{200, 200, 200, 255};
    for (const float reach : {1000.0F, 4000.0F}) {
        const SDL_Vertex face[] = {{{-reach, -reach}, grey, {0.9F, 0.9F}},
                                   {{reach, -reach}, grey, {0.92F, 0.9F}},
                                   {{0, reach}, grey, {0.9F, 0.92F}}};
        renderTriangles(surface.gpu, page.get(), face);
        SDL_RenderFlush(surface.gpu.renderer());
    }
}

}  // namespace
}  // namespace vh::client
