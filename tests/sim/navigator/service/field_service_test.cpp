/*
 * Checks how fields are shared out among groups: who gets one, when it is shared, replaced or put
 * off, and what a tick may spend on it. A test sends groups over a RoutedGround, lets serve() run
 * a number of ticks, and then looks at the group's field id and at the field behind it. Several
 * tests hang on tick counts, because sharing, replacing and waiting for memory depend on the time
 * that has passed.
 */
#include "sim/navigator/fields/needs.h"
#include "tests/sim/navigator/fields/routed_ground.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <vector>

namespace vh::sim::nav {
namespace {

using test::block;
using test::RoutedGround;

TEST(FieldService, GrowsALoneUnitsFieldOnlyAsFarAsItIsAskedFor) {
    RoutedGround ground(128);
    Group& group = ground.send(2, {{40, 60}}, {80, 60});
    ground.serve(3);
    Field& field = *ground.fieldOf(group);
    EXPECT_TRUE(field.usable);
    EXPECT_TRUE(field.settled(Cell{40, 60}));
    EXPECT_FALSE(field.settled(Cell{60, 85}));

    // The first three ticks left this cell unsettled, so it is the request that makes the field
    // grow there. The field still stops short of the whole ground until runOnRoute() lets it
    // finish.
    need(ground.world, group, ground.index({60, 85}), 0, RouteNeed::Step);
    ground.serve();
    EXPECT_TRUE(field.settled(Cell{60, 85}));
    EXPECT_FALSE(field.complete);

    runOnRoute(ground.world, group, RouteNeed::Step);
    ground.serve();
    EXPECT_TRUE(field.complete);
}

TEST(FieldService, GroupsWithEqualSeedsShareAFieldThatEndsWithTheLastOfThem) {
    RoutedGround ground;
    Group &first = ground.send(2, block({5, 5}, 2, 4), {50, 50}),
          &second = ground.send(2, {{15, 15}}, {50, 50});
    const Group& larger = ground.send(3, {{20, 5}}, {50, 50});
    ground.serve();
    EXPECT_EQ(first.field, second.field);
    EXPECT_NE(first.field, larger.field);
    // The late group has the same size and goal as the first one. After these 31 ticks it still
    // gets a field of its own, so equal seeds alone are not enough for sharing.
    ground.serve(31);
    const Group& late = ground.send(2, {{25, 25}}, {50, 50});
    ground.serve();
    EXPECT_NE(late.field, first.field);

    eraseGroup(ground.world, first);
    EXPECT_TRUE(ground.fieldOf(second)->complete);
    for (Group& group : ground.nav.core.groups) eraseGroup(ground.world, group);
    EXPECT_TRUE(ground.nav.routes.fields.empty());
    EXPECT_EQ(ground.nav.routes.fieldAccount, FieldAccount());
}

TEST(FieldService, AGroupAtTheEndOfALongQueueSharesAFieldAtOnce) {
    RoutedGround ground(128);
    const Group& first = ground.send(2, {{4, 4}}, {100, 100});
    // Thirty groups with different goals stand in the queue before the last two. One tick does not
    // reach the unlucky group, whose goal is new, while the sharer only has to join the field of
    // the first group.
    for (int i = 0; i < 30; ++i) ground.send(2, {{8 + 3 * i, 4}}, {8 + 3 * i, 110});
    const Group &unlucky = ground.send(2, {{4, 8}}, {100, 90}),
                &sharer = ground.send(2, {{8, 8}}, {100, 100});
    ground.serve();
    EXPECT_EQ(unlucky.field, noField);
    EXPECT_NE(sharer.field, noField);
    EXPECT_EQ(sharer.field, first.field);
}

TEST(FieldService, ACurrentFieldThatCompletesIsNotReplacedByAnUnfinishedOne) {
    RoutedGround ground;
    Group& group = ground.send(2, block({5, 5}, 2, 4), {50, 50});
    Field& current = ground.start(group);
    // Only the serial is kept, as this second field stays unfinished on purpose. Once the first is
    // complete it must remain the current one, with the second still waiting as the next.
    const FieldId next = ground.start(group).serial;
    advance(ground.world, current, RoutedGround::unlimited);
    finishField(ground.world, group, current);
    EXPECT_EQ(ground.fieldOf(group), &current);
    EXPECT_EQ(group.nextField, next);
}

TEST(FieldService, FollowsAGoalThatMovesWhileTheNextFieldIsGrowing) {
    RoutedGround ground;
    Group& group = ground.send(2, block({5, 5}, 2, 4), {50, 50});
    ground.grow(group);
    ground.moveGoal(group, {50, 40});
    ground.start(group);
    ground.moveGoal(group, {50, 30});
    ground.serve(30);
    // A cost of zero is found at the goal itself, so this shows that the field was grown from the
    // last goal and not from one of the two before it.
    EXPECT_EQ(ground.fieldOf(group)->known(Cell{50, 30}), 0U);
    EXPECT_FALSE(group.refreshWanted);
    EXPECT_EQ(ground.nav.routes.fields.size(), 1U);
}

TEST(FieldService, PutsOffABetterFieldForAGroupThatStands) {
    RoutedGround ground;
    Group& group = ground.send(2, block({5, 5}, 2, 4), {50, 50});
    ground.serve(5);
    const FieldId old = group.field;
    ground.close({30, 30, 4, 4});
    ground.serve(5);
    EXPECT_EQ(group.field, old);
    // This makes the group count as one that has just stepped. Until then it keeps the old field,
    // although the ground changed five ticks ago; two ticks later the closed cells 30 to 33 are
    // unreached in its field.
    group.stepTick = ground.world.clock.tick;
    ground.serve(2);
    EXPECT_EQ(ground.fieldOf(group)->known(Cell{31, 31}), unreached);
}

TEST(FieldService, NobodyStarvesBesideACrowdAndNoTickOverspends) {
    RoutedGround ground(256);
    ground.send(2, block({10, 90}, 20, 500), {220, 128});
    // No two of these 300 goals are equal, so these groups cannot save work by sharing a field
    // with each other.
    for (int i = 0; i < 300; ++i)
        ground.send(2, {{4 + i % 75 * 3, 4 + i / 75 * 3}}, {250 - i % 100 * 2, 250 - i / 100});
    ground.serve(300);
    for (const Group& group : ground.nav.core.groups) {
        ASSERT_TRUE(ground.fieldOf(group)) << group.id;
        ASSERT_TRUE(ground.fieldOf(group)->readable()) << group.id;
    }
    EXPECT_LE(ground.nav.stats.routes.peakFieldWork, budget::fields);
}

TEST(FieldService, PaysForPlanesWithAtMostHalfOfATick) {
    RoutedGround ground(256);
    ground.send(2, block({10, 10}, 5, 20), {240, 240});
    ground.nav.ground.planeDebt = maxPlaneDebt;
    ground.serve();
    // Even the largest debt is gone after a single tick, and the field work counted in that tick
    // is exactly half of the budget.
    EXPECT_EQ(ground.nav.ground.planeDebt, 0U);
    EXPECT_EQ(ground.nav.stats.routes.fieldWork, budget::fields / 2);
}

TEST(FieldService, WhenMemoryIsFullEveryGroupGetsItsTurnAfterTenSeconds) {
    RoutedGround ground;
    ground.nav.tuning.fieldBytes = 1;  // That leaves room for two fields.
    std::vector<Group*> waiting;
    for (int i = 0; i < 5; ++i)
        waiting.push_back(&ground.send(2, block({3 + 8 * i, 3}, 2, 2), {10 + 8 * i, 58}));
    for (Group* const group : waiting) group->wideWindow = true;
    for (int tick = 0; tick < 700; ++tick) {
        ground.serve();
        ASSERT_LE(ground.nav.routes.fields.size(), 2U);
        // A group leaves the list as soon as it has had a field once, even if it must give that up
        // later for another.
        std::erase_if(waiting, [](const Group* group) { return group->field != noField; });
        // Two of the five groups are served in the first tick, and the other three have to wait
        // for 299 ticks. With turns of 300 ticks the third pair begins at about tick 600, which is
        // why the loop runs to 700.
        if (tick < 299) {
            ASSERT_EQ(waiting.size(), 3U);
        }
    }
    EXPECT_TRUE(waiting.empty());
}

}  // namespace
}  // namespace vh::sim::nav
