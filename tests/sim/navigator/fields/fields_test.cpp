/*
 * Grows fields from a goal over small hand-made or random maps and checks the costs in them and
 * the ways down them. Costs are compared with sums done by hand or with a plain search written
 * here, and a way that a member remembers with one walked afresh down the same field. Many tests
 * stop a field halfway through its growth, because units read it while it is still incomplete.
 * Changes to the ground count only after they have been synced, so the order of closing, syncing
 * and walking matters.
 */
#include "sim/navigator/fields/step_costs.h"
#include "sim/navigator/grid/steps.h"
#include "tests/sim/navigator/fields/routed_ground.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <random>
#include <set>
#include <utility>
#include <vector>

namespace vh::sim::nav {
namespace {

using test::RoutedGround;

// Closed rectangles stay within cells 8 to 88, which leaves the corners free where the tests put
// start and goal. The braces evaluate the random calls from left to right, so a seed gives the
// same map each time.
void scatterRocks(RoutedGround& ground, unsigned seed) {
    std::mt19937 random(seed);
    const auto upTo = [&](int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); };
    for (int i = 0; i < 60; ++i) ground.close({8 + upTo(76), 8 + upTo(76), 1 + upTo(6), 1 + upTo(6)});
    for (int i = 0; i < 30; ++i) ground.park({upTo(90), upTo(90), 2, 2});
}

// The textbook search, with the cost of each cell counted from the stamps themselves.
std::vector<std::uint32_t> plainCosts(RoutedGround& ground, const Group& group) {
    const Plane& plane = ground.planeOf(group);
    const auto covered = [&](const CellRect& cells) {
        bool any = false;
        eachCell(cells, plane.width, plane.height,
                 [&](std::size_t i) { any |= ground.nav.soft.softOwner[i] != 0; });
        return any;
    };
    // A cell's cost doubles as its visited mark: while it is unreached, the cell is still open.
    std::vector<std::uint32_t> costs(plane.fits.size(), unreached);
    // The set is ordered by cost and then by cell, so its first entry is the cheapest one open.
    std::set<std::pair<std::uint32_t, CellIndex>> open{{0, group.goalCell}};
    while (!open.empty()) {
        const auto [cost, index] = open.extract(open.begin()).value();
        // A cell is put in once for each neighbour that reaches it. The first entry taken out is
        // the cheapest, and the later ones are dropped here.
        if (costs[at(index)] != unreached) continue;
        costs[at(index)] = cost;
        for (const Cell by : neighbourSteps) {
            if (!step(plane, plane.cellOf(index), by)) continue;
            const Cell to = plane.cellOf(index + plane.indexOf(by));
            // Checks the 2 x 2 footprint first and then the ring of one cell round it, so this
            // holds only for groups of size 2.
            const std::uint32_t crowding = covered({to.x, to.z, 2, 2})           ? 4
                                           : covered({to.x - 1, to.z - 1, 4, 4}) ? 3
                                                                                 : 1;
            // The search runs from the goal outwards and charges for the cell it enters. A
            // diagonal step to a cell beside a parked unit, with no zone near, costs 7 * 3 = 21,
            // and a straight one on open ground 5.
            const std::uint32_t length = by.x != 0 && by.z != 0 ? 7 : 5;
            open.emplace(cost + length * (crowding + avoidLevel(group.avoidZones, plane, to)),
                         plane.indexOf(to));
        }
    }
    return costs;
}

TEST(Field, LeadsRoundAWallThroughAGapThatTheFootprintFits) {
    // Straight through the wall the way would cost 35 * 5 = 175, so the larger sums prove the
    // detour. Size 4 does not fit the gap and gets no cost at all.
    for (const auto& [size, behindWall] : {std::pair{1, 379U}, {2, 382U}, {3, 385U}, {4, unreached}}) {
        RoutedGround ground;
        ground.buildWall();
        Group& group = ground.send(size, {{5, 10}}, {40, 10});
        group.wideWindow = true;
        const Field& field = ground.grow(group);
        EXPECT_EQ(field.known(Cell{5, 10}), behindWall) << size;
        // On open ground 10 diagonal and 10 straight steps give 10 * 7 + 10 * 5 = 120.
        EXPECT_EQ(field.known(Cell{50, 30}), 120U) << size;
    }
}

TEST(Field, WhatItCallsFinalWhileItGrowsIsWhatAPlainSearchFinds) {
    for (unsigned seed = 0; seed < 3; ++seed) {
        RoutedGround ground(96);
        scatterRocks(ground, seed);
        Group& group = ground.send(2, {{92, 92}}, {2, 3});
        group.avoidZones = {{.ax = 300, .az = 900, .bx = 900, .bz = 500, .radius = 90}};
        const std::vector<std::uint32_t> expected = plainCosts(ground, group);
        Field& field = ground.start(group);
        while (!field.complete) {
            ASSERT_LE(advance(ground.world, field, 800), 800U);
            for (CellIndex cell = 0; at(cell) < expected.size(); ++cell) {
                // Before the field is complete only settled cells are compared, as the others may
                // still get cheaper. Afterwards every cell counts, the unreached ones too.
                if (!field.complete && !field.settled(cell)) continue;
                ASSERT_EQ(field.known(cell), expected[at(cell)]) << cell;
            }
        }
        EXPECT_TRUE(field.softMet);
        // A complete field must have given back the memory of its open list, or the account would
        // creep up.
        EXPECT_EQ(ground.nav.routes.fieldAccount.openBytes, 0U);
    }
}

TEST(Field, GoesRoundStandingUnitsUnlessItsOwnCommandBroughtThem) {
    RoutedGround ground;
    Group &own = ground.send(2, {{10, 30}}, {50, 30}), &other = ground.send(2, {{10, 34}}, {50, 30});
    // The stamp lies across the straight way of both groups but bears the key of the first one
    // only.
    stamp(ground.nav.soft, 999, {{30, 28, 4, 6}, SoftKind::Keyed, 0, own.softKey});
    // 40 straight steps at 5 each, as if the stamp were not there.
    EXPECT_EQ(ground.grow(own).known(Cell{10, 30}), 200U);
    EXPECT_GT(ground.grow(other).known(Cell{10, 30}), 200U);
}

TEST(Field, ShunsACrossingCrowdOnlyWhereItWillBeWhenTheGroupGetsThere) {
    RoutedGround ground;
    const Plane& plane = ground.planeOf(ground.walker(2));
    // The crowd drives south along x = 496 at 30 a second. The group starts 300 to the west, as fast.
    const std::vector<AvoidZone> band{{.ax = 496,
                                       .az = 0,
                                       .bx = 196,
                                       .bz = 352,
                                       .radius = 40,
                                       .moving = true,
                                       .dirX = 0,
                                       .dirZ = 30,
                                       .dirLen = 30,
                                       .span = 100,
                                       .speed = 65536}};
    // Both are equally fast. When the group has done its 300 to the west-east line's end, the
    // crowd has come from z = 0 to about 300, close to the group's row at 352.
    EXPECT_EQ(avoidLevel(band, plane, {30, 21}), 11U);
    EXPECT_EQ(avoidLevel(band, plane, {27, 21}), 2U);
    EXPECT_EQ(avoidLevel(band, plane, {30, 2}), 0U);  // Where the crowd is now.
}

TEST(Field, ACopyGrowsOnWithoutTouchingItsSource) {
    RoutedGround ground;
    Group& group = ground.send(2, {{5, 10}}, {40, 10});
    Field& field = ground.start(group);
    advance(ground.world, field, 80);
    World copy = ground.world;
    // The field is looked up again in the copy, since the reference from above belongs to the
    // source.
    Field& copied = *copy.navigator->routes.field(group.field);
    advance(copy, copied, RoutedGround::unlimited);
    // Five straight steps from the goal cost 25. The source was stopped before it got there, so a
    // write through shared storage would show up in the next check.
    EXPECT_EQ(copied.cellAt(Cell{45, 10}), 25U);
    EXPECT_EQ(field.cellAt(Cell{45, 10}), unreached);
}

TEST(Descent, KeepsToALaneInANarrowPassageOnly) {
    for (const auto& [width, keepsLane] : {std::pair{4, true}, {10, false}}) {
        RoutedGround ground;
        ground.close({0, 10, 20, 40});
        ground.close({20 + width, 10, 40, 40});
        Group& group = ground.send(2, {{21, 4}}, {21, 58});
        ground.grow(group);
        const std::vector<Cell> way = ground.wayFrom(group, {21, 4});
        EXPECT_EQ(way.back(), (Cell{21, 58}));
        // A footprint of 2 in a passage of 4 can stand at x = 20, 21 or 22. The straight way leads
        // over {21, 30}, so a way that misses this cell has moved to a lane.
        EXPECT_EQ(std::ranges::count(way, Cell{21, 30}), keepsLane ? 0 : 1) << width;
    }
}

TEST(Descent, TheRememberedPathIsAlwaysTheOneThatAFreshWalkFinds) {
    RoutedGround ground(96);
    scatterRocks(ground, 5);
    Group& group = ground.send(2, {{92, 92}}, {2, 3});
    Field& field = ground.start(group);
    const Plane& plane = ground.planeOf(group);
    Member& member = ground.nav.core.members[group.members[0]];
    std::mt19937 random(3);
    for (Cell here{92, 92}; here != Cell{2, 3};) {
        // The field grows between walks, so steps remembered from an earlier state must give way
        // to better ones.
        if (!field.complete) advance(ground.world, field, 4000);
        const std::vector<Cell> way = ground.wayFrom(group, here);
        descentAt(member, plane, field, plane.indexOf(here));
        // Asks for a random number of steps, so that the remembered path is sometimes cut short
        // and sometimes extended. The step after the last cell is noCell.
        for (std::size_t n = 1, length = std::min<std::size_t>(way.size(), random() % 60); n <= length; ++n)
            ASSERT_EQ(descentStep(member, plane, field, static_cast<int>(n), plane.indexOf(way[n - 1])),
                      n < way.size() ? plane.indexOf(way[n]) : noCell);
        // Moves on by up to two steps. With none, the next round asks again from the same cell.
        here = way[std::min<std::size_t>(way.size() - 1, random() % 3)];
    }
}

TEST(Descent, TheRememberedPathOutlastsOnlyChangesThatCannotBendIt) {
    RoutedGround ground(96);
    Group& group = ground.send(2, {{80, 48}}, {5, 48});
    const Field& field = ground.grow(group);
    Member& member = ground.nav.core.members[group.members[0]];
    // Returns how many steps were still known, and checks all twelve against a fresh walk.
    const auto walk = [&] {
        // Without this the plane would not know of the cells closed since the last walk.
        syncStatic(ground.world);
        const std::vector<Cell> way = ground.wayFrom(group, {80, 48});
        const Plane& plane = ground.planeOf(group);
        descentAt(member, plane, field, plane.indexOf(way[0]));
        // Must be read before the steps are asked for, because asking fills the path up again.
        const int known = member.descent.length;
        for (std::size_t n = 1; n <= 12 && n <= way.size(); ++n)
            EXPECT_EQ(descentStep(member, plane, field, static_cast<int>(n), plane.indexOf(way[n - 1])),
                      n < way.size() ? plane.indexOf(way[n]) : noCell);
        return known;
    };
    walk();
    // Far from the way along row 48, so all twelve steps stay.
    ground.close({10, 10, 2, 2});
    EXPECT_EQ(walk(), 12);

    // Twelve steps west of 80 is x = 68, and there the footprint of 2 also covers row 49. The
    // change lies under the last remembered step.
    ground.close({68, 49, 1, 1});
    EXPECT_EQ(walk(), 0);

    ground.close({75, 49, 1, 1});
    // Each of these 70 cells is synced by itself and so counts as a change of its own, far away
    // from the path.
    for (int x = 2; x < 72; ++x) {
        ground.close({x, 2, 1, 1});
        syncStatic(ground.world);
    }
    EXPECT_EQ(walk(), 0) << "the plane has forgotten where the first of so many changes was";
}

TEST(Descent, SaysWhenAnAnswerMayStillChange) {
    RoutedGround ground;
    ground.buildWall();
    Group& group = ground.send(4, {{30, 10}}, {40, 10});
    Field& field = ground.start(group);
    advance(ground.world, field, 40);
    const Plane& plane = ground.planeOf(group);
    const std::int32_t label = plane.labelAt(group.goalCell);
    const auto isCertain = [&](Cell cell) {
        return certainValue(ground.nav, field, plane, label, plane.indexOf(cell)).certain;
    };
    EXPECT_TRUE(isCertain({38, 10}));
    // The field has not got this far yet, so a cost may still come.
    EXPECT_FALSE(isCertain({50, 30}));
    EXPECT_TRUE(isCertain({5, 10}));  // It lies behind the wall.
    bool offRoute = false;
    descendStrictly(plane, field, {38, 10}, group.goalCell, Lanes::Keep, offRoute);
    EXPECT_TRUE(offRoute);
    // The answer for the cell behind the wall rested on the plane's labels, which say nothing
    // certain once the ground has moved on.
    ++ground.nav.ground.staticEpoch;
    EXPECT_FALSE(isCertain({5, 10}));
}

}  // namespace
}  // namespace vh::sim::nav
