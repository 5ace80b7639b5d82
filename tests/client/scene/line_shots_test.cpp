/*
 * Checks the screen lines made for laser and lightning shots.
 */
#include "client/scene/line_shots.h"

#include <gtest/gtest.h>

namespace vh::client {
namespace {

sim::Point3 point(int x, int height, int z) {
    return {sim::Fixed::fromInt(x), sim::Fixed::fromInt(height), sim::Fixed::fromInt(z)};
}

TEST(LineShots, TheEdgeOfALaserLiesAboveOrAcrossIt) {
    // Height lifts a point by half its value, so the beam runs from 0, 20 to 50, 30. A flat beam
    // gets its edge one pixel higher, an upright one a line from one pixel left to one pixel
    // right.
    EXPECT_EQ(laserEdge(shotLine(point(0, 20, 30), point(50, 0, 30), 1), 2), (VhShotLine{0, 19, 50, 29, 2}));
    EXPECT_EQ(laserEdge({5, 10, 5, 0, 1}, 2), (VhShotLine{4, 0, 6, 10, 2}));
}

TEST(LineShots, LightningIsTwoUnbrokenBoltsThatStayNearTheirLine) {
    FxRandom random;
    std::vector<VhShotLine> lines;
    // Spans of 4 and of 60000 both yield no lines.
    vhLightningLines(point(100, 0, 100), point(104, 0, 100), 1, random, lines);
    vhLightningLines(point(-30000, 0, 0), point(30000, 0, 0), 1, random, lines);
    EXPECT_TRUE(lines.empty());

    vhLightningLines(point(100, 0, 100), point(202, 0, 100), 1, random, lines);
    ASSERT_EQ(lines.size(), 40U);
    // A span of 102 gives 20 pieces of about 5 per bolt. Piece 20 begins the second bolt back at
    // the start, and the others begin where the last one ended. The bends are random, so only
    // their bounds are checked.
    for (int i = 0; i < 40; ++i) {
        EXPECT_EQ(std::pair(lines[i].x0, lines[i].y0),
                  i % 20 == 0 ? std::pair(100, 100) : std::pair(lines[i - 1].x1, lines[i - 1].y1));
        EXPECT_NEAR(lines[i].x1, 105 + 5 * (i % 20), 5);
        EXPECT_NEAR(lines[i].y1, 100, 8);
    }
}

}  // namespace
}  // namespace vh::client
