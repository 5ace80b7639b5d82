#include "tests/support/client/noise_map.h"
#include "tests/support/game/gl_window.h"

#include <gtest/gtest.h>

namespace vh::terrain {
namespace {

struct GlTerrain : testing::Test {
    test::GlWindow window{"opengl", {320, 240}};
    hpi::Vfs data = test::noiseData();
    MapView view{window.gpu, window.clock, data, test::noiseMap(70, 70)};

    // Checks the picture of the sections, and then that of the chunks.
    void onBothRoads(const MapWindow& shown, const auto& check) {
        view.invalidateRenderTargets();
        view.finishChunks();
        for (const bool byChunks : {false, true}) {
            window.clock.advance(std::chrono::seconds(2));
            if (byChunks) test::settle(view, shown);
            window.gpu.clear({255, 0, 255, 255});
            view.draw(shown);
            ASSERT_EQ(view.settled(), byChunks);
            SCOPED_TRACE(byChunks ? "chunks" : "sections");
            check();
        }
    }
};

TEST_F(GlTerrain, BothRoadsDrawEveryPixelOfTheMap) {
    onBothRoads({900, 930, 1, 320, 240},
                [&] { EXPECT_EQ(test::wrongMapPixels(window.gpu, view.map(), 900, 930), 0); });
}

TEST_F(GlTerrain, NoZoomOrFilterOpensASeam) {
    for (const float zoom : {0.37F, 1.7F})
        for (const bool bilinear : {false, true}) {
            view.setBilinear(bilinear);
            onBothRoads({1000.3F, 1001.7F, zoom, 320, 240}, [&] {
                const Bytes pixels = window.pixels();
                int leastGreen = 255;
                for (std::size_t at = 1; at < pixels.size(); at += 4)
                    leastGreen = std::min<int>(leastGreen, pixels[at]);
                EXPECT_GE(leastGreen, test::noiseColour(0).g - 1)
                    << zoom << (bilinear ? " linear" : " nearest");
            });
        }
}

}  // namespace
}  // namespace vh::terrain
