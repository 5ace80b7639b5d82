/*
 * Checks how traffic bends routes: standing units make a region dearer, openings charge a toll for
 * the load that heads for them, and large groups are split over two gaps. In most of these tests
 * groups first get their routes from grow() or serve(), then openingScan() counts the load on each
 * opening, and only fields grown after that take it into account. The steps must keep this order,
 * since a scan before the routes exist would find no load.
 */
#include "sim/navigator/service/traffic.h"

#include "sim/navigator/service/block_replans.h"
#include "sim/navigator/service/opening_scan.h"
#include "tests/sim/navigator/fields/routed_ground.h"

#include <algorithm>
#include <array>
#include <gtest/gtest.h>
#include <utility>
#include <vector>

namespace vh::sim::nav {
namespace {

using test::block;
using test::RoutedGround;

// A wall on a sector line with gaps of 4 cells at rows 40 and 100.
struct TwoGaps : RoutedGround {
    TwoGaps() : RoutedGround(192) {
        close({126, 0, 4, 192});
        clear({126, 40, 4, 4});
        clear({126, 100, 4, 4});
    }
    // The way is judged by the first cell it has in column 128, inside the wall. Row 70 lies
    // between the two gaps; -1 means that the way does not cross there.
    int gapTakenBy(const Group& group, Cell from) {
        for (const Cell cell : wayFrom(group, from))
            if (cell.x == 128) return cell.z < 70 ? 40 : 100;
        return -1;
    }
};

TEST(Traffic, StandingUnitsMakeARegionDearerForAllButTheirOwnCommand) {
    RoutedGround ground;
    Plane& plane = ground.planeOf(ground.walker(1));
    std::uint64_t work = 0;
    hier::built(plane, 0, work);
    const auto penalty = [&](std::uint64_t key) {
        return trafficPenalty(ground.nav.soft, plane, 0, 0, 100, key, work);
    };
    stamp(ground.nav.soft, 1, {{0, 0, 32, 8}, SoftKind::Keyed, 0, 77});
    EXPECT_EQ(penalty(5), 75U);
    EXPECT_EQ(penalty(77), 0U);
    // This second strip is as large as the first but bears no key, so it costs the holder of key
    // 77 the same 75.
    ground.park({0, 8, 32, 8});
    EXPECT_EQ(penalty(77), 75U);
    EXPECT_EQ(penalty(softOff), 0U);
}

TEST(Traffic, AGroupLoadsTheOpeningAheadAndOthersPayAToll) {
    TwoGaps ground;
    Group& group = ground.send(2, block({100, 36}, 4, 8), {160, 41});
    const Via via = ground.grow(group).viaAt({100, 36});
    openingScan(ground.world);
    const Opening& gap = ground.nav.openings[openingOf(via)];
    EXPECT_EQ(gap.lo, 40);
    EXPECT_EQ(gap.load, (std::array<std::uint64_t, 2>{72, 0}));
    EXPECT_EQ(gap.pressure, (std::array<std::uint32_t, 2>{18, 36}));
    EXPECT_TRUE(openingCharges(ground.nav.openings, group, {0, 0, 191, 191}).empty());

    Group &oncoming = ground.send(2, block({150, 50}, 4, 8), {100, 41}),
          &few = ground.send(2, {{150, 30}}, {100, 42});
    // From column 150 to 100 there are 50 straight steps at 5 each, which makes 250. The pressure
    // of 36 against this direction adds 36 * 5 = 180, so the sum is 430. The single unit below
    // pays the 250 only.
    EXPECT_EQ(ground.grow(oncoming).known(Cell{150, 41}), 50U * 5 + 36 * 5);
    EXPECT_EQ(ground.grow(few).known(Cell{150, 42}), 50U * 5);
}

TEST(Traffic, AGroupTurnsToTheOtherGapWhenACrowdQueuesAtItsOwn) {
    TwoGaps ground;
    Group& group = ground.send(2, block({60, 60}, 4, 12), {160, 60});
    ground.serve(300);
    EXPECT_EQ(ground.gapTakenBy(group, {60, 60}), 40);
    ground.send(2, block({70, 10}, 10, 100), {180, 20});
    // The crowd needs a route before the scan can count it at the gap. The ticks after the scan
    // give the first group time to turn.
    ground.serve(2);
    openingScan(ground.world);
    ground.serve(10);
    EXPECT_EQ(ground.gapTakenBy(group, {60, 60}), 100);
}

TEST(Traffic, ALargeGroupSendsTheBlocksWithTheShortestDetourThroughTheOtherGap) {
    TwoGaps ground;
    std::vector<Cell> cells = block({66, 10}, 15, 150);
    for (const Cell cell : block({70, 64}, 16, 48)) cells.push_back(cell);
    Group& group = ground.send(2, cells, {170, 20});
    ground.serve(301);
    openingScan(ground.world);
    ASSERT_EQ(ground.nav.core.groups.size(), 2U);
    Group& child = ground.nav.core.groups[group.id + 1];
    // The split takes the 48 units that stand nearer to the other gap and 20 of the 150 above
    // them, so 130 keep the old target. The child begins with its parent's field and gets its own
    // in the ticks below.
    EXPECT_EQ(child.memberCount(), 48 + 20);
    EXPECT_EQ(group.targetCounts[group.goalCell], 150 - 20);
    EXPECT_EQ(ground.nav.core.members[child.members[0]].groupId, child.id);
    EXPECT_EQ(child.field, group.field);

    ground.serve(10);
    EXPECT_EQ(ground.gapTakenBy(child, {70, 64}), 100);
    EXPECT_EQ(ground.gapTakenBy(group, {70, 64}), 40);
}

TEST(BlockReplans, AMovingGroupReactsToUnitsThatHaveSettledOnTheNextStretchOfItsWay) {
    struct Case {
        int ahead;
        Tick settled;
        bool replans;
    };
    for (const Case& c : {Case{20, 110, true}, {60, 110, false}, {20, 90, false}}) {
        RoutedGround ground(128);
        Group& group = ground.send(2, block({10, 60}, 1, 2), {110, 60});
        ground.grow(group);
        const CellRect crowd{10 + c.ahead, 55, 6, 12};
        ground.park(crowd);
        ground.nav.soft.blockEvents.push_back({c.settled, boxOf(crowd)});
        ground.world.clock.tick = 119;
        // The sample gives the mean position of two members, 20 / 2 = 10 and 120 / 2 = 60, taken
        // in second 3, in which tick 119 falls at 30 ticks a second. Units that settled 9 ticks
        // ago and 20 cells ahead count; those 60 cells ahead or 29 ticks old do not.
        group.sample = {.second = 3, .sumX = 20, .sumZ = 120, .count = 2};
        replanForBlocks(ground.world);
        EXPECT_EQ(group.refreshWanted, c.replans) << c.ahead << ' ' << c.settled;
    }
}

}  // namespace
}  // namespace vh::sim::nav
