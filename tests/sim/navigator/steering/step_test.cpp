/*
 * Drives whole scenes tick by tick and checks how single members move, wait, rest and give up.
 * Some tests read the outcome from units and their orders. Others look into the navigator's
 * members for the state, the reason of the last step or the aim that is kept. runUntil takes an
 * absolute tick and returns the one at which it stopped, so most limits here are tick numbers and
 * not durations. Several scenes use a wall with an opening of two rows, which a single tank fills.
 */
#include "sim/navigator/rings/geometry.h"
#include "sim/navigator/steering/attack/pressing.h"
#include "sim/navigator/steering/course.h"
#include "sim/navigator/steering/remedies/yields.h"
#include "tests/sim/combat/arms.h"
#include "tests/support/navigator/gait.h"
#include "tests/support/navigator/scenes.h"

#include <gmock/gmock.h>
#include <set>
#include <utility>

namespace vh::sim::nav {
namespace {

using test::Army;
using test::NavScene;
using testing::IsEmpty;

TEST(Step, AUnitSlowsDownByHowFarItHasToTurn) {
    // The turns lie close to both sides of each limit: full speed still holds at 0xF00 and half
    // begins by 0x1100, then half holds at 0x2F00 and an eighth begins by 0x3100. The sign makes
    // no difference.
    const struct {
        std::int32_t turn, divisor;
    } cases[] = {{0, 1}, {0xF00, 1}, {0x1100, 2}, {-0x2F00, 2}, {0x3100, 8}, {0x8000, 8}};
    for (const auto& [turn, divisor] : cases) {
        NavScene scene;
        UnitType& type = scene.tank();
        // Strong enough to reach the allowed speed in the first tick of driving. With a slow start
        // the divisor could not be read from the speed.
        type.acceleration = Fixed::fromInt(8);
        Unit& tank = *scene.world.unit(scene.place(type, {50, 50}));
        tank.heading = static_cast<Bam>(quarterTurn + turn);
        scene.send({tank.id}, {151, 51});
        // Stops in the first tick with any speed, before the tank has turned towards its way and
        // the divisor changes.
        scene.runUntil(10, [&] { return tank.speed > Fixed(); });
        EXPECT_EQ(tank.speed.raw(), tank.maxSpeed.raw() / divisor) << turn;
    }
}

TEST(Step, AUnitTurnsAboutOnceAndStopsOnItsGoal) {
    NavScene scene;
    const Unit& tank = scene.unit(scene.place(scene.tank(), {50, 50}));
    std::int32_t turned = 0, heading = tank.heading;
    scene.afterTick.push_back(
        [&] { turned += angleBetween(std::exchange(heading, tank.heading), tank.heading); });
    scene.send({tank.id}, {48, 20});
    EXPECT_LT(scene.runUntilIdle(1000), 460);
    // A body of two cells has its middle on the border between cells, so it stops at the low
    // corner of the goal cell. A squared distance of 2 allows one unit of error on each axis.
    EXPECT_LE(lengthSq(positionOf(tank) - Vec{48 * 16, 20 * 16}), 2);
    EXPECT_LE(turned, halfTurn);
    scene.expectRest();
    EXPECT_THAT(scene.faults(), IsEmpty());
}

// The service has fields for 800 single orders to grow first.
TEST(Step, UnitsWhoseFieldIsOverdueGetRoundRocksAndIdleUnitsWithoutIt) {
    NavScene scene;
    const Army many = scene.addArmy(scene.mover("mite", 1, 0.5f), 800, 50, {4, 4});
    // Scattered goals keep the orders from sharing fields.
    for (int i = 0; i < 800; ++i) scene.send({many[at(i)]}, {250 - i % 61 * 4, 100 + i * 7 % 150});
    scene.runUntil(5);
    Army late;
    for (int row = 72; row < 240; row += 14) {
        // Twelve late tanks start here. The first, fifth and ninth face a rock, the others a group
        // of idle tanks.
        if (late.size() % 4 == 0) scene.close({40, row - 3, 41, row + 4});
        else scene.addArmy(scene.tank(), 3, 1, {40, row - 3}, 1);
        late.push_back(scene.place(scene.tank(), {36, row}));
    }
    for (const std::int32_t id : late) scene.send({id}, {150, scene.cellOf(id).z + 1});
    const Core& core = scene.world.navigator->core;
    const auto hasField = [&](const Unit& unit) {
        const Member* const member = core.members.find(unit.id);
        return member && core.groups[member->groupId].field != noField;
    };
    const auto isPast = [&](const Unit& unit) { return scene.cellOf(unit.id).x >= 42; };
    const auto arePast = [&] { return scene.count(late, isPast) == std::ssize(late); };
    EXPECT_LT(scene.runUntil(400, arePast), 200) << "each looks for a way once a second";
    // Checked after all are past, so they did it without a field and not just before one came.
    EXPECT_EQ(scene.count(late, hasField), 0);
    EXPECT_THAT(scene.faults(), IsEmpty());
}

TEST(Step, AUnitDrivesOffGroundThatHasClosedUnderIt) {
    NavScene scene;
    const Army tank{scene.place(scene.tank(), {50, 50})};
    // The strip covers column 51, the right half of the tank that stands on columns 50 and 51.
    scene.close({51, 40, 53, 60});
    scene.send(tank, {80, 51});
    scene.runUntilIdle(1500);
    EXPECT_EQ(scene.arrived(tank), 1) << scene.reasonsSoFar();
}

// Nobody can trade places with an unfinished unit.
TEST(Step, AnOrderEndsBehindUnfinishedFriendsButNotBehindAnEnemy) {
    for (const int blocker : {0, 1}) {
        NavScene scene;
        scene.wall(100, 119, {{50, 51}});
        // The two blockers fill both rows of the corridor. Friends are unfinished, while the
        // enemies are complete.
        for (const int x : {108, 110})
            scene.world.unit(scene.place(scene.tank(), {x, 50}, blocker))->underConstruction = blocker == 0;
        const Army tank{scene.place(scene.tank(), {102, 50})};
        scene.send(tank, {140, 51});
        // With a second order waiting, the end of the first shows as a shorter queue, and the
        // return to column 80 shows that the queue goes on.
        scene.send(tank, {80, 51}, net::Cmd::Move, net::queueAppend);
        const std::int32_t end = scene.runUntil(6000, [&] { return scene.unit(tank[0]).orders.size() < 2; });
        if (blocker == 1) {
            // Reaching the limit means that the first order was still there: an enemy may move or
            // die, so the tank keeps waiting.
            EXPECT_EQ(end, 6000);
            continue;
        }
        EXPECT_GE(end, 600);
        EXPECT_LE(end, 800);
        scene.runUntilIdle(2000);
        EXPECT_EQ(scene.arrived(tank), 1) << "the next order starts";
    }
}

TEST(Step, AnOrderLeadsPastAFriendThatOnceMadeWayOrStandsGuard) {
    for (const bool guards : {false, true}) {
        NavScene scene;
        scene.wall(60, 139, {{50, 51}});
        const std::int32_t ward = scene.place(scene.tank(), {130, 50});
        const std::int32_t blocker = scene.place(scene.tank(), {guards ? 105 : 126, 50});
        scene.step();
        if (!guards) {
            // Calling part directly gives the blocker a history of having made way, without any
            // traffic to cause it.
            part(scene.world, scene.unit(blocker), 0, {127, 50});
        } else {
            scene.command({blocker}, {.type = net::Cmd::Guard, .param = ward, .order = nullptr},
                          net::OrderShape::Exact);
        }
        // Gives the blocker time to settle before the tank comes up in the corridor, where it
        // cannot drive round.
        scene.runUntil(400);
        const Army tank{scene.place(scene.tank(), {110, 50})};
        scene.send(tank, {170, 51});
        const auto isDone = [&] { return scene.unit(tank[0]).orders.empty(); };
        EXPECT_LT(scene.runUntil(4000, isDone), 2000) << guards;
        EXPECT_EQ(scene.arrived(tank), 1) << guards;
    }
}

TEST(Step, RestingSavesStepsInAJamAndKeepsNobodyInIt) {
    for (const std::uint32_t stride : {1U, 2U}) {
        NavScene scene({.restStride = stride});
        scene.wall(100, 103, {{80, 82}});
        const Army army = scene.addArmy(scene.tank(), 50, 5, {80, 67});
        int rested = 0;
        scene.afterTick.push_back([&] {
            for (const Member& member : scene.world.navigator->core.members)
                rested += member.stepTick == scene.world.clock.tick && member.why == Why::HoldRest;
        });
        scene.send(army, {140, 81});
        EXPECT_LT(scene.runUntilIdle(5000), 5000);
        EXPECT_EQ(scene.arrived(army), 50);
        // More than 500 rests are expected with a stride of 2 and no more than that with a stride
        // of 1, while all 50 arrive in both cases.
        EXPECT_EQ(rested > 500, stride == 2) << rested;
    }
}

// Both look for a way only now and then: the one that waits, and the one that drives on within a cell.
TEST(Step, AMemberNoticesAtOnceThatItsWayIsFreeOrItsPlaceAnother) {
    NavScene scene;
    scene.wall(100, 119, {{50, 51}});
    const std::int32_t enemy = scene.place(scene.tank(), {108, 50}, 1);
    const Army tank{scene.place(scene.tank(), {90, 50})};
    scene.send(tank, {140, 51});
    scene.runUntil(400);
    const Member& member = scene.world.navigator->core.members[tank[0]];
    ASSERT_EQ(member.state, MemberState::Held);
    scene.kill(enemy);
    const Fixed stood = scene.unit(tank[0]).x;
    // Five ticks are too few to wait for a regular search, so the tank must have noticed the free
    // way itself.
    scene.runUntil(scene.now() + 5);
    EXPECT_GT(scene.unit(tank[0]).x, stood);

    // Waits for an aim that is still good for more than two ticks, so the new order meets a member
    // that is holding on to one. The copy below keeps the old aim for the comparison.
    scene.runUntil(800, [&] { return member.kept.until > scene.world.clock.tick + 2; });
    const Position aim = member.kept.at;
    scene.send(tank, {60, 51});
    scene.runUntil(scene.now() + 5);
    EXPECT_LT(scene.world.navigator->core.members[tank[0]].kept.at.x, aim.x);
}

// In a war somebody builds in every tick.
TEST(Step, AMemberRestsWhileTheMapChangesElsewhere) {
    NavScene scene;
    scene.wall(100, 119, {{50, 51}});
    scene.place(scene.tank(), {108, 50}, 1);
    const Army tank{scene.place(scene.tank(), {90, 50})};
    scene.send(tank, {140, 51});
    scene.runUntil(400);
    const Member& member = scene.world.navigator->core.members[tank[0]];
    ASSERT_EQ(member.state, MemberState::Held);
    int rested = 0;
    for (std::int32_t i = 0; i < 40; ++i) {
        // One new rock in each tick, 30 rows away from the corridor. If any change of the map woke
        // the member, it would hardly rest at all.
        scene.close({20 + i, 20, 20 + i, 20});
        scene.step();
        rested += member.why == Why::HoldRest;
    }
    EXPECT_GT(rested, 20);
}

// Whoever drives would else always come first, and here sixty ask for a better field in every tick.
TEST(Step, AMemberThatRestsGetsANewFieldAsSoonAsThoseThatDrive) {
    NavScene scene;
    scene.wall(100, 119, {{50, 51}, {200, 201}});
    scene.place(scene.tank(), {108, 50}, 1);
    const std::int32_t tank = scene.place(scene.tank(), {90, 50});
    const Army others = scene.addArmy(scene.tank(), 60, 10, {10, 100});
    scene.send({tank}, {140, 51});
    scene.runUntil(500);
    for (int i = 0; i < 60; ++i) scene.send({others[at(i)]}, {20 + i * 37 % 70, i % 2 == 0 ? 230 : 20});
    scene.runUntil(600);
    ASSERT_EQ(scene.world.navigator->core.members[tank].state, MemberState::Held);
    // Closes the corridor behind the enemy. The old field still leads into it, and only a new one
    // can show the other opening at rows 200 and 201.
    scene.close({112, 50, 113, 51});
    const auto turnsBack = [&] {
        const int row = 60 + scene.now() % 20;
        // The condition is also the disturbance: it closes a cell in each tick, working through
        // the rows 60 to 79 and then starting over.
        scene.close({80, row, 80, row});
        return scene.cellOf(tank).z > 60;
    };
    // The tank has to be on its way south within 320 ticks of the closing at tick 600, despite the
    // sixty that drive.
    EXPECT_LT(scene.runUntil(1200, turnsBack), 920);
}

TEST(Step, ACrowdTakesABendSpreadOut) {
    NavScene scene;
    scene.close({100, 0, 115, 120});
    const Army army = scene.addArmy(scene.tank(), 64, 8, {60, 40});
    std::set<std::int32_t> rows;
    scene.afterTick.push_back([&] {
        // Column 108 is in the middle of the wall's thickness, so the set holds the different rows
        // in which units went round its end.
        for (const std::int32_t id : army)
            if (scene.cellOf(id).x == 108) rows.insert(scene.cellOf(id).z);
    });
    scene.send(army, {150, 50});
    scene.runUntilIdle(6000);
    EXPECT_EQ(scene.arrived(army), 64);
    EXPECT_GE(rows.size(), 12U) << "the field alone leads everybody along the wall";
}

TEST(Pressing, AHeldAttackerEdgesIntoReachOnlyFromJustOutsideIt) {
    constexpr std::int32_t range = 200;
    const struct {
        std::int32_t beyondReach;
        // Pressing needs a small gap: 5 inside the reach there is nothing to gain, and 40 outside
        // it is too far to edge in.
        bool presses;
    } cases[] = {{-5, false}, {3, true}, {12, true}, {40, false}};
    for (const auto& [beyondReach, presses] : cases) {
        NavScene scene;
        scene.tank().weapons = {test::beam(range)};
        const std::int32_t fort = scene.place(scene.structure(2, 2), {100, 50}, 1);
        Unit& tank = *scene.world.unit(scene.place(scene.tank(), {60, 50}));
        scene.attack({tank.id}, fort);
        scene.runUntil(5);
        // Puts the tank at an exact distance on the fort's row. With 3 beyond a reach of 200 it
        // stands 203 away.
        tank.x = scene.unit(fort).x - Fixed::fromInt(range + beyondReach);
        Member& member = scene.world.navigator->core.members[tank.id];
        member.restCount = 4;

        ASSERT_EQ(pressIn(scene.world, tank, member), presses) << beyondReach;
        if (!presses) continue;
        // The place to press to must itself lie within reach of the fort, or edging in would not
        // let the tank fire.
        EXPECT_LE(distanceSq(member.pressX, member.pressZ, scene.unit(fort).x, scene.unit(fort).z),
                  range * range);
    }
}

// Without the body's own calm turning and its creeping, these scenes slide for 3 to 6 % and twitch 10 to 15
// times.
TEST(Gait, CrowdsNeitherSlideNorJitterNorSpin) {
    for (const auto play :
         {test::scenes::headOn, test::scenes::headOnInNarrowGate, test::scenes::waypoints}) {
        NavScene scene;
        test::Gait gait;
        // The hook has to be in place before play, which runs the scene from start to end.
        scene.afterTick.push_back([&] { gait.record(scene.world); });
        play(scene);
        SCOPED_TRACE(gait.text());
        EXPECT_THAT(scene.faults(), IsEmpty());
        EXPECT_LT(gait.sliding(), 4);
        EXPECT_LT(gait.jerks(), 1.5);
        EXPECT_LT(gait.twitches(), 3);
        EXPECT_LE(gait.circles(), 2);
    }
}

}  // namespace
}  // namespace vh::sim::nav
