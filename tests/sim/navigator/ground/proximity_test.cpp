/*
 * Checks the lookups that a unit makes around a cell: nearest legal or reachable cell, allowed
 * steps, free room along an axis, close obstacles and walls. A test closes or clears cells, or
 * places features, then asks for a walker's plane, which syncs the static map first, and puts its
 * questions to that plane. Expected values are either worked out by hand or found by a brute
 * search over the whole plane.
 */
#include "sim/navigator/ground/proximity.h"

#include "sim/navigator/arrival/gate_span.h"
#include "sim/navigator/grid/steps.h"
#include "sim/navigator/ground/soft.h"
#include "sim/planes/features.h"
#include "tests/sim/navigator/ground/still_ground.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <limits>
#include <random>
#include <utility>
#include <vector>

namespace vh::sim::nav {
namespace {

struct Proximity : testing::Test, test::StillGround {
    Proximity() : StillGround(128) {}
    std::uint64_t work = 0;
};

// Near by, the ring decides and not the straight distance: from (10, 10), the cell (13, 13) lies
// on ring 3 with a squared distance of 18, and (14, 10) on ring 4 with 16, yet the first wins. It
// wins although it is cut off from the mainland that was asked for. Far off, a label is needed, so
// (40, 10) without one finds nothing.
TEST_F(Proximity, NearestLegalTakesAnyCellNearByAndOnlyItsComponentFarOff) {
    close({0, 0, 100, 128});
    clear({13, 13, 1, 1});
    clear({14, 10, 1, 1});
    const Plane& plane = planeOf(walker(1));
    const std::int32_t mainland = plane.labelAt(Cell{110, 10});
    const auto nearest = [&](Cell from, std::int32_t label) {
        return nearestLegal(plane, from, label, work);
    };

    EXPECT_EQ(nearest({10, 10}, mainland), plane.indexOf({13, 13})) << "the nearer ring";
    EXPECT_EQ(nearest({-5, 10}, noLabel), plane.indexOf({13, 13}));
    EXPECT_EQ(nearest({40, 10}, noLabel), noCell);
    EXPECT_EQ(nearest({40, 10}, mainland), plane.indexOf({100, 10}));
    // Row 126 and not 127, because no body may touch the last row.
    EXPECT_EQ(nearest({-300, 900}, mainland), plane.indexOf({100, 126}));
}

TEST_F(Proximity, QueriesAgreeWithALookAtEveryCellOfAMaze) {
    std::mt19937 random(2);
    const auto below = [&](unsigned count) { return static_cast<std::int32_t>(random() % count); };
    for (int i = 0; i < 900; ++i) close({below(128), below(128), 1 + below(5), 1 + below(5)});
    const Plane& plane = planeOf(walker(2));
    ASSERT_GT(plane.labelCount, 20);

    for (int query = 0; query < 300; ++query) {
        const Cell from{below(140) - 6, below(140) - 6};
        const std::int32_t label = below(static_cast<unsigned>(plane.labelCount));
        // Pairs compare by squared distance first and then by index, so of two equally near cells
        // the lower index must win.
        std::pair best{std::numeric_limits<std::int32_t>::max(), noCell};
        for (CellIndex i = 0; at(i) < plane.fits.size(); ++i) {
            const std::int32_t dx = plane.cellOf(i).x - from.x, dz = plane.cellOf(i).z - from.z;
            if (plane.labelAt(i) == label) best = std::min(best, {dx * dx + dz * dz, i});
        }
        ASSERT_EQ(nearestReachable(plane, from, label, work), best.second);
        // Bit i of the mask stands for neighbourSteps[i]; both ways of asking must agree, also for
        // cells outside the map.
        for (std::size_t i = 0; i < neighbourSteps.size(); ++i)
            ASSERT_EQ((steps(plane, from) >> i & 1) != 0, step(plane, from, neighbourSteps[i]));
    }
}

TEST_F(Proximity, RoomFollowsAChangeOfTheMap) {
    const auto room = [&](Cell cell, Axis axis) {
        const Room found = roomOn(planeOf(walker(2)), cell, axis);
        return std::pair(found.low, found.high);
    };
    // The room is capped at 96 cells. Upwards on Z only 5 remain, since a body of two cells can
    // have its low corner on row 125 at most.
    EXPECT_EQ(room({10, 120}, Axis::X), std::pair(10, 96));
    EXPECT_EQ(room({10, 120}, Axis::Z), std::pair(96, 5));
    close({15, 121, 1, 1});
    // The body covers rows 120 and 121, so it hits the closed cell from column 14 on; column 13 is
    // the last free one, 3 steps away.
    EXPECT_EQ(room({10, 120}, Axis::X), std::pair(10, 3));
    EXPECT_EQ(room({85, 120}, Axis::X).first, 69);
    EXPECT_EQ(room({15, 50}, Axis::Z), std::pair(50, 69));
    // Just off the map there is still room inwards, from -1 to 13, but none along the rim or from
    // far outside.
    EXPECT_EQ(room({-1, 120}, Axis::X), std::pair(0, 14));
    EXPECT_EQ(room({-300, 120}, Axis::X), std::pair(0, 0));
    EXPECT_EQ(room({-1, 120}, Axis::Z), std::pair(0, 0));
}

TEST_F(Proximity, NearObstacleSumsWallsAndStandingUnitsOfOneRing) {
    close({62, 60, 1, 1});
    const Plane& plane = planeOf(walker(1));
    prepareSoft(nav.soft, 128, 128, 5);
    stamp(nav.soft, 1, {.cells = {61, 58, 1, 1}});
    EXPECT_EQ(nearObstacle(plane, SoftView(), {60, 60}), (NearObstacle{2, -2, 0}));
    // The offsets away from both obstacles on ring 2 add up: (-2, 0) from the wall and (-1, 2)
    // from the unit.
    EXPECT_EQ(nearObstacle(plane, SoftView(world, plane, 0), {60, 60}), (NearObstacle{2, -3, 2}));
    // Column -1 is 4 cells away and nine of its cells lie on that ring, so x sums to 9 * 4 = 36
    // while z cancels out.
    EXPECT_EQ(nearObstacle(plane, SoftView(), {3, 60}), (NearObstacle{4, 36, 0})) << "the edge of the map";
}

TEST_F(Proximity, AFewTreesAreNoWallButARowOfThemOrAWreckAmongThemIs) {
    constexpr std::uint16_t tree = 0, wreck = 1;
    std::vector<std::uint16_t> codes(128 * 128, cell_code::empty);
    const auto put = [&](std::uint16_t code, Cell cell) { codes[at(indexOf(cell, 128))] = code; };
    for (const std::int32_t x : {10, 12, 14, 16}) put(tree, {x, 20});
    for (const std::int32_t x : {10, 12, 14, 16, 17}) put(tree, {x, 40});
    put(tree, {10, 60});
    put(wreck, {12, 60});
    features::setMapPlacementFeatures(
        world, codes,
        {{.name = "tree", .blocking = true, .natural = true}, {.name = "wreck", .blocking = true}},
        {"tree", "wreck"}, {});
    const Plane& plane = planeOf(walker(2));

    EXPECT_FALSE(wallOrigin(world, plane, {30, 30}));
    EXPECT_FALSE(wallOrigin(world, plane, {9, 19}));
    EXPECT_TRUE(wallOrigin(world, plane, {9, 39}));
    EXPECT_TRUE(wallOrigin(world, plane, {9, 59}));
    EXPECT_TRUE(wallOrigin(world, plane, {126, 30}));

    // A copy has no cache, and must answer like its source even before the plane has seen the change.
    features::leaveCells(world, {16, 20});
    const World copy = world;
    // Only one plane was asked for in this test, so its counterpart in the copy has index 0.
    EXPECT_EQ(wallOrigin(world, plane, {9, 19}), wallOrigin(copy, copy.navigator->ground.planes[0], {9, 19}));
}

}  // namespace
}  // namespace vh::sim::nav
