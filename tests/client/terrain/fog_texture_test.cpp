#include "client/terrain/fog_texture.h"

#include "client/frame/frame.h"
#include "client/terrain/fog.h"
#include "client/view/camera.h"
#include "data/archives/vfs.h"
#include "tests/support/ui/surface.h"
#include "ui/gfx/shapes.h"

#include <gtest/gtest.h>

namespace vh::client {
namespace {

TEST(FogTexture, WritesOnlyTheBlocksThatChangedAndEndsLikeAFreshOne) {
    test::Surface surface(200, 140);
    std::vector<std::uint8_t> cells(100 * 70, fog_cell::unseen);
    FogPlane plane{cells, 100, 70};
    FogTexture kept(surface.gpu, FogTexture::Look::Soft);
    kept.sync(plane);
    kept.sync(plane);
    EXPECT_EQ(kept.bytesWritten(), 0U);

    const auto picture = [&](SDL_Texture* fog) {
        surface.gpu.clear(pureWhite);
        drawTexture(surface.gpu, fog, {0, 0, 200, 140});
        return surface.pixels();
    };
    constexpr int cellBytes = 16;
    const struct {
        int x, z, cellsWritten;
    } changes[] = {{40, 40, 32 * 32}, {32, 32, 4 * 32 * 32}, {99, 69, 4 * 6}};
    for (const auto& [x, z, cellsWritten] : changes) {
        cells[z * 100 + x] = fog_cell::inSight;
        ++plane.revision;
        const Bytes updated = picture(kept.sync(plane));
        EXPECT_EQ(int(kept.bytesWritten()), cellsWritten * cellBytes) << x;
        EXPECT_TRUE(updated == picture(FogTexture(surface.gpu, FogTexture::Look::Soft).sync(plane))) << x;
    }
    kept.invalidate();
    kept.sync(plane);
    EXPECT_EQ(int(kept.bytesWritten()), 100 * 70 * cellBytes) << "the renderer has lost it";
}

TEST(FogTexture, ThePlainLookShowsExploredCellsInTheirOwnColours) {
    test::Surface surface(4, 1);
    const std::vector<std::uint8_t> cells{fog_cell::unseen, fog_cell::explored, fog_cell::inSight, 3};
    FogTexture fog(surface.gpu, FogTexture::Look::Plain);
    fog.sync({cells, 4, 1});
    fog.setExploredColours(std::vector<gaf::Color>(4, {9, 9, 9, 255}));
    surface.gpu.clear(pureWhite);
    drawTexture(surface.gpu, fog.sync({cells, 4, 1}), {0, 0, 4, 1});
    const std::array reds{0, 9, 255, 0};
    for (int x = 0; x < 4; ++x) EXPECT_EQ(surface.pixel(x, 0).r, reds[x]);
}

TEST(FogVeil, LeavesNoRowOrColumnOfTheViewUncovered) {
    test::Surface surface(200, 140);
    const hpi::Vfs withoutArt;
    Fog fog(surface.gpu, withoutArt);
    const std::vector<std::uint8_t> cells(100 * 70, fog_cell::unseen);
    Camera camera;
    for (int step = 0; step < 40; ++step) {
        camera.x = camera.z = 100 + 7.3F * float(step);
        camera.zoom = 0.11F + 0.09F * float(step);
        surface.gpu.clear(pureWhite);
        fog.draw({cells, 100, 70}, camera, surface.size());
        ASSERT_EQ(surface.count(pureWhite), 0) << camera.zoom;
    }
}

}  // namespace
}  // namespace vh::client
