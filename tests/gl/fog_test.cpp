#include "client/terrain/fog.h"

#include "client/frame/frame.h"
#include "client/view/camera.h"
#include "data/archives/installation.h"
#include "tests/support/data_set.h"
#include "tests/support/game/gl_window.h"
#include "ui/gfx/shapes.h"

#include <gtest/gtest.h>
#include <random>

namespace vh::client {
namespace {

constexpr PixelSize viewSize{500, 400};
constexpr int portLeft = 100;

Camera cameraAt(float x, float z) {
    Camera camera;
    camera.x = x;
    camera.z = z;
    camera.zoom = 1;
    return camera;
}

// The look of the fog, one pixel at a time.
gaf::Color fogged(const terrain::FogArt& art, const FogPlane& plane, int x, int z, gaf::Color colour) {
    const int column = (x - 16) >> 5, row = (z - 16) >> 5;
    const auto covered = [&](int firstBand, std::uint8_t below) {
        int pattern = 0;
        for (const int corner : {0, 1, 2, 3}) {
            const int cell = std::clamp(row + corner / 2, 0, plane.height - 1) * plane.width +
                             std::clamp(column + corner % 2, 0, plane.width - 1);
            if (plane.cells[cell] < below) pattern |= 1 << corner;
        }
        if (pattern == 0 || pattern == 15) return pattern == 15;
        const int band = firstBand + ((column + row) & 3);
        return art.masks[(32 * band + ((z - 16) & 31)) * art.sheetWidth + 32 * (pattern - 1) +
                         ((x - 16) & 31)] != 0;
    };
    if (covered(4, fog_cell::explored)) return {0, 0, 0, 255};
    return covered(0, fog_cell::inSight) ? art.greyOf(colour) : colour;
}

TEST(GlFog, ThePassDrawsTheRuleExactlyInTheWindowAndInATarget) {
    test::GlWindow window;
    Gpu& gpu = window.gpu;
    const hpi::Vfs data = hpi::mountRetailRoot(test::demoInstallation(), {}, {});
    Fog fog(gpu, data);
    std::minstd_rand random(1);
    Bytes noise(4 * viewSize.w * viewSize.h);
    for (std::uint8_t& byte : noise) byte = std::uint8_t(random());
    const Texture scene = gpu.create(viewSize.w, viewSize.h),
                  target = gpu.create(640, 480, SDL_TEXTUREACCESS_TARGET);
    scene.upload(noise);
    std::vector<std::uint8_t> cells(21 * 15);
    FogPlane plane{cells, 21, 15};

    for (SDL_Texture* const surface : {static_cast<SDL_Texture*>(nullptr), target.get()}) {
        for (std::uint8_t& cell : cells) cell = std::uint8_t(random() % 3);
        ++plane.revision;
        SDL_SetRenderTarget(gpu.renderer(), surface);
        const SDL_Rect port{portLeft, 0, viewSize.w, viewSize.h};
        SDL_RenderSetViewport(gpu.renderer(), &port);
        drawTexture(gpu, scene.get(), {0, 0, viewSize.w, viewSize.h});
        fog.draw(plane, cameraAt(3, 7), viewSize);
        EXPECT_EQ(fog.remapPasses(), plane.revision);

        Bytes expected = noise;
        for (int at = 0; at < viewSize.w * viewSize.h; ++at) {
            auto& pixel = reinterpret_cast<gaf::Color&>(expected[4 * at]);
            pixel = fogged(*fog.art(), plane, 3 + at % viewSize.w, 7 + at / viewSize.w, pixel);
        }
        SDL_RenderSetViewport(gpu.renderer(), nullptr);
        EXPECT_EQ(test::differingPixels(readPixels(gpu, port), expected), 0U)
            << (surface ? "target" : "window");
    }
}

TEST(GlFog, WithoutThePassAVeilDarkensWhatIsNotInSight) {
    test::GlWindow window("opengles2", {384, 64});
    const hpi::Vfs data = hpi::mountRetailRoot(test::demoInstallation(), {}, {});
    Fog fog(window.gpu, data);
    const std::vector<std::uint8_t> cells{0, 0, 0, 1, 1, 1, 2, 2, 2};
    window.gpu.clear({200, 200, 200, 255});
    fog.draw({cells, 9, 1}, cameraAt(-32, 0), {384, 64});
    EXPECT_EQ(fog.remapPasses(), 0U);
    const Bytes pixels = window.pixels();
    for (const auto& [x, grey] : {std::pair(16, 200), {80, 0}, {176, 93}, {272, 200}})
        EXPECT_NEAR(pixels[4 * (16 * 384 + x)], grey, 1) << x;
}

}  // namespace
}  // namespace vh::client
