/*
 * Plays scenes in which units stand in each other's way, and checks by which remedy they get past:
 * swapping, parting, yielding, detours, passing or overtaking. A scene places its units, sends
 * orders and runs up to a tick limit. Afterwards the counters in the navigator's stats tell which
 * remedy was used, while cells and end ticks tell whether it worked in time. Limits are often set
 * on both sides, since a remedy that comes too early is as wrong as one that comes too late.
 */
#include "sim/navigator/rings/geometry.h"
#include "sim/navigator/steering/remedies/yields.h"
#include "sim/world/navigator/navigator_state.h"
#include "tests/support/navigator/scene.h"

#include <algorithm>
#include <gmock/gmock.h>

namespace vh::sim::nav {
namespace {

using test::Army;
using test::NavScene;
using testing::IsEmpty;

const Stats& statsOf(const NavScene& scene) { return scene.world.navigator->stats; }

// Meant for a scene that has come to rest, since it looks at where the army is now. Arriving is
// not enough: the scene must also be at rest and without faults.
void expectAllEndsWell(NavScene& scene, const Army& army) {
    scene.expectArrived(army);
    scene.expectRest();
    EXPECT_THAT(scene.faults(), IsEmpty()) << scene.reasonsSoFar();
}

// The corridor lies between two sector borders, where nobody gives out turns.
Army meetInCorridor(NavScene& scene, net::Cmd verb, int otherOwner) {
    // The gap is two rows high, just the width of a tank, so the two cannot pass side by side.
    // Each goal lies beyond the other tank.
    scene.wall(102, 121, {{50, 51}});
    const Army pair{scene.place(scene.tank(), {104, 50}), scene.place(scene.tank(), {118, 50}, otherOwner)};
    scene.send({pair[0]}, {140, 51}, verb);
    scene.send({pair[1]}, {85, 51}, verb);
    return pair;
}

TEST(Swaps, TwoMovesThatMeetInACorridorSwapOnceAndHoldTheirCells) {
    NavScene scene;
    const Army pair = meetInCorridor(scene, net::Cmd::Move, 0);
    scene.afterTick.push_back([&] {
        const auto& holders = scene.world.movement.groundCells;
        // Two tanks of 2 by 2 cells hold 8 cells, and 0 marks a free one. Together with the loop
        // this shows, in each tick and so also during the swap, that no cell is lost, left behind
        // or taken by the other.
        ASSERT_EQ(std::ranges::count(holders, 0), std::ssize(holders) - 8);
        for (const std::int32_t id : pair)
            eachCell(Footprint{2, 2}.at(scene.cellOf(id)), NavScene::side, NavScene::side,
                     [&](std::size_t cell) { ASSERT_EQ(holders[cell], id); });
    });
    // The whole journey ends before tick 600, the earliest at which fights may swap in the next
    // test.
    EXPECT_LT(scene.runUntilIdle(2000), 600);
    scene.afterTick.clear();
    EXPECT_EQ(statsOf(scene).swaps, 1U);
    expectAllEndsWell(scene, pair);
}

TEST(Swaps, FightsSwapOnlyAfterALongStandAndEnemiesNever) {
    NavScene fights, enemies;
    meetInCorridor(fights, net::Cmd::AttackMove, 0);
    const std::int32_t swapped = fights.runUntil(2000, [&] { return statsOf(fights).swaps > 0; });
    EXPECT_GT(swapped, 600);
    EXPECT_LT(swapped, 800);

    meetInCorridor(enemies, net::Cmd::Move, 1);
    // Runs the full time without a condition, so a late swap would show too.
    enemies.runUntil(2000);
    EXPECT_EQ(statsOf(enemies).swaps, 0U);
}

// Units of two planes cannot swap. The bay is beside the one that would otherwise have the right to stay.
TEST(Knots, OneOfTwoThatCannotSwapBacksIntoABay) {
    NavScene scene;
    scene.wall(102, 121, {{50, 51}});
    // The bay is 2 by 2 cells, room for exactly one tank, and opens right beside the first unit.
    scene.open({110, 48, 111, 49});
    UnitType& truck = scene.mover("truck", 2, 1.5f);
    // One step less of slope puts the truck on another plane than the tank, which rules out a
    // swap.
    truck.maxSlope = scene.tank().maxSlope - 1;
    const Army pair{scene.place(scene.tank(), {110, 50}), scene.place(truck, {112, 50})};
    scene.send({pair[0]}, {160, 51}, net::Cmd::AttackMove);
    scene.send({pair[1]}, {60, 51}, net::Cmd::AttackMove);
    const std::int32_t end = scene.runUntilIdle(4000);
    EXPECT_GT(end, 1200);
    EXPECT_LT(end, 2400);
    EXPECT_EQ(statsOf(scene).partings, 1U);
    EXPECT_EQ(statsOf(scene).standDowns, 0U);
    // They started the other way round, so one has really passed the other.
    EXPECT_GT(scene.cellOf(pair[0]).x, scene.cellOf(pair[1]).x);
}

TEST(Parting, AUnitAtRestInTheMiddleOfAPassageStepsToTheWall) {
    for (const bool hasArrivedThere : {false, true}) {
        NavScene scene;
        scene.wall(102, 121, {{50, 53}});
        // The idler covers rows 51 and 52 of the open rows 50 to 53, which leaves one free row on
        // each side. The comer needs two, so a single step to either wall is enough.
        const std::int32_t idler = scene.place(scene.tank(), {hasArrivedThere ? 108 : 112, 51});
        // A goal cell is the one above the middle of the 2 by 2 body, so this order ends with the
        // tank's corner on (112, 51), where the other case places it directly.
        if (hasArrivedThere) scene.send({idler}, {113, 52});
        scene.runUntil(200);

        const Army tank{scene.place(scene.tank(), {90, 50})};
        scene.send(tank, {140, 51});
        EXPECT_LT(scene.runUntilIdle(3000), 1100);
        EXPECT_EQ(cellsBetween(scene.cellOf(idler), {112, 51}), 1);
        // A unit that came by order has a place to yield from and is counted under yields; one
        // that never had an order is counted under partings.
        EXPECT_GE(hasArrivedThere ? statsOf(scene).yields : statsOf(scene).partings, 1U);
        expectAllEndsWell(scene, tank);
    }
}

TEST(Yields, UnitsSentThroughASettledCrowdArriveAndLeaveItInShape) {
    NavScene scene;
    scene.wall(90, 130, {{40, 55}});
    const Army crowd = scene.addArmy(scene.tank(), 30, 6, {92, 41});
    scene.send(crowd, {116, 48});
    scene.runUntilIdle(2000);

    const Army comers = scene.addArmy(scene.tank(), 4, 1, {80, 42});
    scene.send(comers, {160, 48});
    scene.runUntilIdle(8000);
    expectAllEndsWell(scene, comers);
    for (const std::int32_t id : crowd) {
        const Anchor& anchor = scene.world.navigator->core.anchors[id];
        // Units of the crowd may make way again and again, but only up to this limit, and they
        // must end within a cell of home. Otherwise traffic would slowly wear the crowd out of
        // shape.
        EXPECT_LE(anchor.yieldsTaken, maxAnchorYields);
        EXPECT_LE(cellsBetween(scene.cellOf(id), cellOf(anchor.homeCell, NavScene::side)), 1);
    }
}

TEST(Detours, AUnitFindsItsWayOutOfAPocketOfParkedEnemies) {
    NavScene scene;
    const Army tank{scene.place(scene.tank(), {104, 50})};
    scene.send(tank, {130, 51});
    scene.runUntil(5);
    // They come after the field has been built, which so knows nothing of them.
    for (const Cell cell : {Cell{106, 46},
                            {108, 46},
                            {110, 46},
                            {110, 48},
                            {110, 50},
                            {110, 52},
                            {110, 54},
                            {108, 54},
                            {106, 54}})
        scene.place(scene.tank(), cell, 1);
    EXPECT_LT(scene.runUntilIdle(2000), 700);
    EXPECT_GE(statsOf(scene).detours, 1U);
    expectAllEndsWell(scene, tank);
}

// Most of its free ground lies behind the goal, and behind the rocks there.
TEST(Detours, ALargeCrowdFillsABasinAndNotItsOnlyWayIn) {
    NavScene scene;
    scene.close({100, 0, 180, 255});
    scene.open({100, 120, 119, 135});
    scene.open({120, 100, 175, 155});
    // Rocks of six rows with gaps of two between them, so single tanks can still get to the ground
    // behind.
    for (int z = 100; z < 156; z += 8) scene.close({151, z, 152, z + 5});
    const Army army = scene.addArmy(scene.tank(), 300, 10, {40, 83});
    scene.send(army, {145, 128});
    EXPECT_LT(scene.runUntilIdle(9000), 9000);
    // Column 120 is where the basin begins, so this counts the units still in the entrance or
    // before it. Of 300, fewer than 45 may be left there.
    EXPECT_LT(scene.count(army, [](const Unit& unit) { return unit.x < Fixed::fromInt(120 * cellSize); }),
              45);
    scene.expectRest();
    EXPECT_THAT(scene.faults(), IsEmpty()) << scene.reasonsSoFar();
}

TEST(Passing, TwoUnitsOnOneLineBothKeepRightAndNeverStop) {
    NavScene scene;
    const Army pair{scene.place(scene.tank(), {60, 50}), scene.place(scene.tank(), {120, 50})};
    scene.send({pair[0]}, {131, 51});
    scene.send({pair[1]}, {51, 51});
    // Stops in the tick in which they are level, as only then does the row tell on which side each
    // one passes. Right is higher z for the one that drives east and lower z for the other.
    scene.runUntil(1000, [&] { return scene.cellOf(pair[0]).x >= scene.cellOf(pair[1]).x; });
    EXPECT_GT(scene.cellOf(pair[0]).z, 50);
    EXPECT_LT(scene.cellOf(pair[1]).z, 50);
    scene.runUntilIdle(2000);
    EXPECT_THAT(scene.reasonsSoFar(), testing::Not(testing::HasSubstr("hold")));
    expectAllEndsWell(scene, pair);
}

TEST(Overtaking, AUnitPassesAMuchSlowerOneAndFollowsOneThatIsNearlyAsFast) {
    for (const float speed : {1.5f, 2.2f}) {
        NavScene scene;
        const Army pair{scene.place(scene.mover("car", 2, 2.5f), {60, 50}),
                        scene.place(scene.mover("van", 2, speed), {65, 50})};
        for (const std::int32_t id : pair) scene.world.unit(id)->maxSpeed = scene.unit(id).type->maxVelocity;
        scene.send({pair[0]}, {200, 51});
        scene.send({pair[1]}, {220, 51});
        // Looked at on the way and not at rest: the van's goal lies 20 cells beyond the car's, so
        // after arrival the van would be in front in both cases.
        scene.runUntil(600);
        const bool overtakes = speed < 2;
        EXPECT_EQ(statsOf(scene).overtakes, overtakes ? 1U : 0U);
        EXPECT_EQ(scene.cellOf(pair[0]).x > scene.cellOf(pair[1]).x, overtakes);
        EXPECT_THAT(scene.reasonsSoFar(), testing::Not(testing::HasSubstr("hold")));
    }
}

TEST(Ranks, FastUnitsThatSetOutBehindSlowOnesEndUpInFront) {
    NavScene scene;
    const Army fast = scene.addArmy(scene.mover("car", 2, 2.0f), 8, 2, {40, 50});
    const Army slow = scene.addArmy(scene.mover("van", 2, 1.2f), 8, 2, {60, 50});
    Army all = fast;
    all.insert(all.end(), slow.begin(), slow.end());
    scene.send(all, {84, 55});
    EXPECT_LT(scene.runUntilIdle(3000), 1200);
    // The rearmost fast unit sets the line. No slow one may stand more than a cell ahead of it,
    // though the slow ones started 20 cells in front.
    const auto hindmost = std::ranges::min(fast, {}, [&](std::int32_t id) { return scene.unit(id).x; });
    EXPECT_LE(
        scene.count(
            slow, [&](const Unit& van) { return van.x > scene.unit(hindmost).x + Fixed::fromInt(cellSize); }),
        0);
    EXPECT_GT(statsOf(scene).partings + statsOf(scene).yields, 0U) << "the slow ones make way";
    expectAllEndsWell(scene, all);
}

}  // namespace
}  // namespace vh::sim::nav
