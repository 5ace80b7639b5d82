#include "tests/support/client/noise_map.h"
#include "tests/support/ui/surface.h"

#include <gtest/gtest.h>

namespace vh::terrain {
namespace {

using namespace std::chrono_literals;

constexpr SDL_Color magenta{255, 0, 255, 255};

struct MapViewTest : testing::Test {
    test::Surface surface{160, 120};
    hpi::Vfs data = test::noiseData();
    MapView view{surface.gpu, surface.clock, data, test::noiseMap(65, 70)};
    // Across the corner of four chunks.
    MapWindow window{950, 970, 1, 160, 120};

    int wrongPixels() { return test::wrongMapPixels(surface.gpu, view.map(), int(window.x), int(window.z)); }
};

TEST_F(MapViewTest, SectionsShowTheMapAtOnceAndChunksTakeOver) {
    view.finishChunks();
    view.draw(window);
    EXPECT_FALSE(view.settled());
    EXPECT_EQ(wrongPixels(), 0);

    test::settle(view, window);
    const std::uint64_t requests = view.chunkRequests(), creates = surface.gpu.budget.creates();
    surface.clock.advance(3s);
    surface.gpu.clear(magenta);
    view.draw(window);
    EXPECT_EQ(wrongPixels(), 0);
    EXPECT_EQ(view.sectionBytes(), 0U);
    EXPECT_EQ(view.chunkRequests(), requests);
    EXPECT_EQ(surface.gpu.budget.creates(), creates);
}

TEST_F(MapViewTest, TheNarrowChunkAtTheEdgeOfTheMapIsInPlace) {
    window.x = 65 * 32 - 160;
    window.z = 70 * 32 - 120;
    test::settle(view, window);
    EXPECT_EQ(wrongPixels(), 0);
}

TEST_F(MapViewTest, AtHalfZoomAPixelIsTheMeanOfFour) {
    test::settle(view, {900, 900, 0.5F, 160, 120});
    for (const auto& [x, y] : {std::pair(0, 0), {61, 61}, {62, 62}, {159, 119}}) {
        int red = 2;
        for (const int corner : {0, 1, 2, 3})
            red += test::colourAt(view.map(), 900 + 2 * x + corner % 2, 900 + 2 * y + corner / 2).r;
        EXPECT_EQ(surface.pixel(x, y).r, red / 4) << x << ", " << y;
    }
}

TEST_F(MapViewTest, AFinishedDrawTakesNoBlurredStandIn) {
    test::settle(view, {0, 0, 0.1F, 160, 120});
    view.finishChunks();
    view.draw(window);
    EXPECT_EQ(wrongPixels(), 0);
}

TEST_F(MapViewTest, EditedBlocksAreComposedAnew) {
    test::settle(view, window);
    view.editTiles({31, 31, 31, 31}, [](tnt::Map& map) {
        map.tileGfx.resize(map.tileGfx.size() + tnt::tilePixels, 7);
        map.tileMap[31 * map.tilesWide + 31] = std::uint16_t(map.tileCount++);
    });
    test::settle(view, window);
    EXPECT_EQ(wrongPixels(), 0);
}

TEST_F(MapViewTest, ATileWithoutGraphicsIsAHoleAndNoMore) {
    tnt::Map broken = view.map();
    broken.tileMap[31 * broken.tilesWide + 31] = 60000;
    view.replace(std::move(broken));
    test::settle(view, window);
    surface.gpu.clear(magenta);
    view.draw(window);
    EXPECT_EQ(surface.count(magenta), 32 * 32);
}

TEST_F(MapViewTest, UnderATightCapOldChunksMakeRoomForTheView) {
    surface.gpu.budget.configure(chunkTextureBytes(0) + mib);
    for (const float x : {100.0F, 1200.0F, 100.0F}) {
        window = {x, 100, 1, 160, 120};
        surface.clock.advance(2s);
        test::settle(view, window);
        EXPECT_EQ(wrongPixels(), 0);
        EXPECT_LE(surface.gpu.budget.bytes(), surface.gpu.budget.cap());
    }
    view.shedGpu(surface.gpu.budget.cap());
    EXPECT_EQ(surface.gpu.budget.bytes(), chunkTextureBytes(0)) << "only the chunk in view stays";
}

TEST_F(MapViewTest, AViewThatKeepsJumpingAsksForNoChunks) {
    const auto jumpTo = [&](float x) {
        surface.clock.advance(100ms);
        view.draw({x, 0, 1, 160, 120});
    };
    jumpTo(0);
    jumpTo(1500);
    const std::uint64_t before = view.chunkRequests();
    view.invalidateRenderTargets();
    jumpTo(0);
    EXPECT_EQ(view.chunkRequests(), before);
    surface.clock.advance(1s);
    jumpTo(0);
    EXPECT_EQ(view.chunkRequests(), before + 1);
}

TEST_F(MapViewTest, APanFetchesAheadOnlyWhenAskedTo) {
    test::settle(view, {1500, 100, 1, 160, 120});
    const auto panTo = [&](float x) {
        const std::uint64_t before = view.chunkRequests();
        surface.clock.advance(100ms);
        view.draw({x, 100, 1, 160, 120});
        return view.chunkRequests() - before;
    };
    EXPECT_EQ(panTo(1502), 0U);
    view.tuning().prefetchWhilePanning = true;
    EXPECT_EQ(panTo(1504), 2U) << "the two chunks of the near ring to the right";
}

TEST(MapViewThreads, JumpsReloadsAndTheEndLeaveNothingBehind) {
    test::Surface surface(160, 120);
    const hpi::Vfs data = test::noiseData();
    for (int round = 0; round < 3; ++round) {
        MapView view(surface.gpu, surface.clock, data, test::noiseMap(100, 100, 3000));
        for (int frame = 0; frame < 30; ++frame) {
            surface.clock.advance(600ms);
            view.draw(
                {float(frame * 700 % 2000), float(frame * 300 % 2000), 1 / float(1 + frame % 5), 160, 120});
            if (frame % 11 == 10) view.replace(test::noiseMap(100, 90 + round, 500));
        }
    }
    EXPECT_EQ(surface.gpu.budget.bytes(), 0U);
}

TEST(Compositor, EvictsTheOldestSectionsThatNobodyHoldsOnceTheyAreOldEnough) {
    const hpi::Vfs data = test::noiseData();
    const tnt::Map map = test::noiseMap(2, 2, 4);
    Compositor compositor(data);
    compositor.setMapTiles(map);
    compositor.setBudget(3 * 4096, 2 * 4096, 10'000);
    compositor.setClockMs(1);
    const SharedTile held = compositor.sectionImage(0);
    for (const std::uint32_t tile : {1, 2, 3, 1}) compositor.sectionImage(tile);
    compositor.setClockMs(10'000);
    compositor.trim();
    EXPECT_EQ(compositor.cachedBytes(), 4 * 4096U);

    compositor.setClockMs(10'001);
    compositor.trim();
    for (const std::uint32_t tile : {0, 1, 2, 3})
        EXPECT_EQ(compositor.cachedSection(tile) != nullptr, tile < 2) << tile;
    EXPECT_THROW(compositor.sectionImage(4), std::runtime_error);
}

}  // namespace
}  // namespace vh::terrain
