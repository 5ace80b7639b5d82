/*
 * Holds the geometry under steering against slower or hand-worked answers. The cells that trace
 * asks for are compared with a clipping of the track, and lineClear with a fresh sweep. The zones
 * are probed just inside and just outside their limits, and the opposed sectors are compared with
 * a scan over directions. Random rounds use fixed seeds, so a failing round comes back on the next
 * run.
 */
#include "sim/navigator/bodies/lines.h"

#include "sim/navigator/steering/lanes/passing.h"
#include "sim/navigator/steering/mover.h"
#include "tests/support/navigator/scene.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <random>
#include <vector>

namespace vh::sim::nav {
namespace {

using test::NavScene;

// Clips the track to the closed square of the cell.
bool touches(const Track& track, Cell cell) {
    // The shares of the track at which it enters and leaves the cell. Both axes narrow the same
    // span, so the cell is touched only if one moment suits both.
    long double first = 0, last = 1;
    const auto clip = [&](std::int64_t from, std::int64_t to, std::int64_t low) {
        // A track that stands still on this axis would divide by zero below. On a border it
        // belongs only to the cell that begins there.
        if (from == to) return from >= low && from < low + Track::cellSide;
        const auto share = [&](std::int64_t border) {
            return static_cast<long double>(border - from) / (to - from);
        };
        // A track that runs backwards meets the high border first, hence the min and max. From 0
        // to 40 with borders at 16 and 32 the span is 0.4 to 0.8.
        first = std::max(first, std::min(share(low), share(low + Track::cellSide)));
        last = std::min(last, std::max(share(low), share(low + Track::cellSide)));
        return first <= last;
    };
    return clip(track.from.x, track.to.x, cell.x * Track::cellSide) &&
           clip(track.from.z, track.to.z, cell.z * Track::cellSide);
}

TEST(Trace, AsksForExactlyTheCellsThatTheTrackTouches) {
    std::mt19937 random(1);
    for (int round = 0; round < 2000; ++round) {
        const Footprint body{1 + round % 3, 1 + round % 4};
        // Tracks between the middles of cells often go exactly through corners.
        const auto somewhere = [&] {
            const Position middle =
                exactly(body.centreAt({static_cast<int>(random() % 12), static_cast<int>(random() % 12)}));
            const auto jitter = [&] {
                // Even rounds have no jitter, so their tracks run exactly from middle to middle.
                return Fixed::fromRaw(round % 2 * (static_cast<int>(random() % 900'000) - 450'000));
            };
            return Position{middle.x + jitter(), middle.z + jitter()};
        };
        const Track track(body, somewhere(), somewhere());
        std::vector<CellIndex> asked, touched;
        ASSERT_TRUE(trace(track, [&](Cell cell) { return asked.push_back(indexOf(cell, 12)), true; }));
        forCells({0, 0, 11, 11}, [&](Cell cell) {
            if (touches(track, cell)) touched.push_back(indexOf(cell, 12));
        });
        // Sorting keeps duplicates, so a cell that is asked for twice fails the comparison.
        std::ranges::sort(asked);
        ASSERT_EQ(asked, touched) << round;
    }
}

TEST(LineClear, TheRememberedObstacleNeverChangesTheAnswer) {
    NavScene scene;
    std::mt19937 random(2);
    const auto below = [&](int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); };
    for (int rock = 0; rock < 12; ++rock) scene.close(boxAround({20 + below(40), 20 + below(40)}, 0));
    const std::int32_t tank = scene.place(scene.tank(), {10, 10});
    scene.send({tank}, {200, 10});
    scene.step();
    // The mover needs a member and a group, which is why the tank first gets an order and a step.
    // The same member serves all rounds, so whatever one query leaves in it meets the next.
    Mover mover(scene.world, *scene.world.unit(tank), scene.world.navigator->core.members[tank], Fixed());

    int blocked = 0;
    for (int round = 0; round < 3000; ++round) {
        const Position to = exactly(Vec{300 + below(700), 300 + below(700)});
        const bool clear = lineClear(scene.world, mover.unit, mover.member, mover.group, mover.plane, to);
        ASSERT_EQ(clear, sweep(mover.plane, exactly(mover.unit), to)) << round;
        blocked += !clear;
    }
    // Both answers have to be common, or agreement would prove little.
    EXPECT_GT(blocked, 300);
    EXPECT_LT(blocked, 2700);
}

TEST(AvoidZone, ABandClosesOnlyTheGroundOnWhichTheCrowdWillBeWhenTheGroupGetsThere) {
    // A crowd 100 long drives south from (500, 0) at 1 a tick. The group starts at (0, 550) at the same pace.
    const AvoidZone band{.ax = 500,
                         .bz = 550,
                         .radius = 40,
                         .moving = true,
                         .dirZ = 30,
                         .dirLen = 30,
                         .span = 100,
                         .speed = 65536};
    // The group needs 500 ticks to get here, and the crowd has then driven 500 as well. To (500,
    // 50) it is about 707, when the crowd is long past, and to (500, 800) about 559, when the
    // crowd is still short of it. The last point lies 41 beside the line, one more than the
    // radius.
    EXPECT_TRUE(covers(band, {500, 550}));
    EXPECT_FALSE(covers(band, {500, 50})) << "it will have left";
    EXPECT_FALSE(covers(band, {500, 800})) << "it will not have come yet";
    EXPECT_FALSE(covers(band, {459, 550}));

    // The edge itself belongs to the zone: (340, 130) is 40 and 30 from the end, so exactly 50
    // away, and one more in z is outside.
    const AvoidZone capsule{.ax = 100, .az = 100, .bx = 300, .bz = 100, .radius = 50};
    EXPECT_TRUE(covers(capsule, {200, 150}) && covers(capsule, {340, 130}));
    EXPECT_FALSE(covers(capsule, {200, 151}) || covers(capsule, {340, 131}));
}

// A sector that is missing here would make members blind to traffic from that side.
TEST(PassMarks, EveryOncomingDirectionLiesInAnOpposedSector) {
    for (const Cell forward : neighbourSteps) {
        unsigned sectors = 0;
        forCells({-40, -40, 40, 40}, [&](Cell way) {
            const std::int64_t along = dot(wide(forward), wide(way));
            // Keeps only ways more than about 112 degrees off forward: the product is negative and
            // its squared cosine is above 0.14.
            if (along >= 0 || 100 * square(along) <= 14 * lengthSq(wide(way)) * lengthSq(wide(forward)))
                return;
            // Sixteen sectors of 22.5 degrees, and the mask wraps negative ones: the way (2, -1)
            // gives -1.18, floors to -2 and lands in sector 14.
            sectors |=
                1U << (static_cast<int>(std::floor(std::atan2(way.z, way.x) * 8 / std::numbers::pi)) & 15);
        });
        // Only a missing sector fails; passOpposed may hold more than the scan found.
        EXPECT_EQ(passOpposed(forward) & sectors, sectors) << forward.x << ' ' << forward.z;
    }
}

}  // namespace
}  // namespace vh::sim::nav
