#include "client/frame/unit_grid.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <random>

namespace vh::render {
namespace {

TEST(UnitGrid, FindsWhatAPlainSearchFindsAndLittleMore) {
    std::minstd_rand random(7);
    UnitGrid grid;
    std::vector<std::uint64_t> bits;
    std::vector<std::uint32_t> found;
    for (const float spread : {300.0f, 8000.0f, 70000.0f}) {
        std::uniform_real_distribution<float> place(-100, spread);
        std::vector<client::WorldPoint> points(3000);
        for (auto& point : points) point.x = place(random), point.z = place(random);
        points[17].x = NAN;
        grid.build(points);

        for (int query = 0; query < 200; ++query) {
            const float x = place(random), z = place(random), side = 200;
            grid.query(x, z, x + side, z + side, bits, found);
            ASSERT_TRUE(std::ranges::adjacent_find(found, std::greater_equal{}) == found.end());
            ASSERT_TRUE(std::ranges::binary_search(found, 17U));
            for (std::uint32_t k = 0; k < points.size(); ++k) {
                const bool inside = points[k].x >= x && points[k].x <= x + side && points[k].z >= z &&
                                    points[k].z <= z + side;
                ASSERT_TRUE(!inside || std::ranges::binary_search(found, k)) << spread << ' ' << k;
            }
            ASSERT_TRUE(spread < 1000 || found.size() < 60) << found.size();
        }
    }
    grid.build({});
    grid.query(0, 0, 100, 100, bits, found);
    EXPECT_TRUE(found.empty());
}

}  // namespace
}  // namespace vh::render
