/*
 * Sends crowds and single units through gaps, corridors and bends, and checks who is held before
 * an opening, for how long, and in which lanes the others pass. The walls are set up before the
 * orders, and then hooks or predicates watch the members tick by tick, since a hold or a committed
 * cell may last only briefly. The last two tests call one function each, for the lane before a
 * factory door and for the exchange of places.
 */
#include "sim/navigator/arrival/places.h"
#include "sim/navigator/steering/lanes/lanes.h"
#include "sim/orders/entry.h"
#include "sim/orders/pathfinding_mode.h"
#include "sim/planes/blocking.h"
#include "tests/support/navigator/scene.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <map>
#include <set>
#include <utility>

namespace vh::sim::nav {
namespace {

using test::Army;
using test::NavScene;
using testing::IsEmpty;

// Gives null for a unit that has no member, such as one without an order, so callers have to check
// unless they know that there is one.
const Member* memberOf(const NavScene& scene, std::int32_t id) {
    return scene.world.navigator->core.members.find(id);
}

bool waitsForAdmission(const NavScene& scene, std::int32_t id) {
    const Member* const member = memberOf(scene, id);
    return member && member->why == Why::HoldAdmission;
}

// A member that has been held for long asks only in every other tick, by the parity of its id.
TEST(Admission, GivesRestingWaitersTheirTurnAgainstAStream) {
    // Runs once with even ids and once with odd ones. If turns were given in ticks of one parity
    // only, one of the two columns would never ask at the right time.
    for (const int spare : {0, 1}) {
        SCOPED_TRACE(spare);
        NavScene scene;
        scene.wall(126, 129, {{127, 129}});
        const Army stream = scene.addArmy(scene.tank(), 72, 37, {2, 126});
        // Only a column of eight counts as traffic. Every other one of these stays behind.
        Army column;
        // Of 16 tanks with successive ids 8 have the wanted parity. The other 8 get no order and
        // just stand there.
        for (const std::int32_t id : scene.addArmy(scene.tank(), 16, 2, {150, 150}))
            if (id % 2 == spare) column.push_back(id);
        scene.send(stream, {220, 60});
        // The stream gets a head start, so that it is on its way to the gap before the column sets
        // out.
        scene.runUntil(60);
        scene.send(column, {10, 240});

        const auto waiter = [&] {
            return std::ranges::find_if(column,
                                        [&](std::int32_t id) { return waitsForAdmission(scene, id); });
        };
        const std::int32_t heldAt = scene.runUntil(1000, [&] { return waiter() != column.end(); });
        ASSERT_LT(heldAt, 1000);
        // waiter() must find somebody here, which the assertion above makes sure of. Its member
        // names the opening that it waits for.
        const Opening& gate =
            scene.world.navigator->openings[openingOf(memberOf(scene, *waiter())->admitRef)];
        const std::int32_t stalledAt = scene.runUntil(heldAt + 1000, [&] { return gate.stalled; });
        // The opening counts as stalled after 300 ticks or twice its crossing time, whichever is
        // longer: a crossing time of 100 gives 300, and one of 200 gives 400.
        EXPECT_NEAR(stalledAt - heldAt, std::max(300U, 2 * gate.crossTicks), 10);

        const auto isWest = [](const Unit& each) { return each.x.floorInt() < 126 * cellSize; };
        // Stops at the first of the column that is through. Some of the stream must still be west
        // of the wall then, or the column would merely have waited until the stream was over.
        scene.runUntil(4000, [&] { return scene.count(column, isWest) > 0; });
        EXPECT_GT(scene.count(stream, isWest), 0);
    }
}

// A gap of 6 opens rows 136 to 141, one of 17 rows 136 to 152. Holding needs both a narrow gap and
// a common owner.
TEST(Admission, HoldsTheFirstFromTheOtherSideOnlyForFriendsAtANarrowGap) {
    struct Case {
        int gap, owner;
        bool holds;
    };
    for (const Case& each : {Case{6, 0, true}, {6, 1, false}, {17, 0, false}}) {
        NavScene scene;
        scene.wall(126, 129, {{136, 135 + each.gap}});
        const Army west = scene.addArmy(scene.tank(), 12, 3, {98, 134});
        const Army east = scene.addArmy(scene.tank(), 12, 3, {156, 134}, each.owner);
        scene.send(west, {200, 138});
        scene.send(east, {50, 138});
        const auto waits = [&](const Unit& tank) { return waitsForAdmission(scene, tank.id); };
        const auto hasAsked = [&](const Unit& tank) {
            return waits(tank) || memberOf(scene, tank.id)->openingRef != noVia;
        };
        // hasAsked uses the members of the eastern tanks without a check for null, so a tick has
        // to make them first.
        scene.step();
        // Stops when the first tank from the east has either been held or been given an opening.
        // Looking earlier would pass the cases without a hold before anything was decided.
        scene.runUntil(400, [&] { return scene.count(east, hasAsked) > 0; });
        EXPECT_EQ(scene.count(east, waits) > 0, each.holds) << each.gap << ' ' << each.owner;
    }
}

// Only one of them at a time fits through. Those who were let in last would otherwise stop in the mouth, and
// shut in whoever comes out.
TEST(Admission, SlowColumnsLeaveTheMouthOfACorridorFree) {
    // The corridor is 4 rows high and 20 columns long. A giant takes 3 rows, so two can neither
    // pass nor overtake each other inside.
    NavScene scene;
    scene.wall(128, 147, {{127, 130}});
    const UnitType& giant = scene.mover("giant", 3, 0.9f);
    const Army west = scene.addArmy(giant, 20, 5, {95, 120}), east = scene.addArmy(giant, 20, 5, {165, 120});
    scene.send(west, {185, 128});
    scene.send(east, {90, 128});
    EXPECT_LT(scene.runUntilIdle(8000), 8000) << scene.reasonsNow();
    scene.expectArrived(west);
    scene.expectArrived(east);
    EXPECT_THAT(scene.faults(), IsEmpty());
}

// The guard starts in the west and its ward stands just beyond the eastern end of the gap, so it
// may stop inside. The gap is 14 rows high, which leaves room beside it, and the eastern crowd
// must get through.
TEST(Admission, AGuardThatStopsInAWideGapDoesNotCloseIt) {
    NavScene scene;
    scene.wall(116, 139, {{136, 149}});
    const std::int32_t ward = scene.place(scene.tank(), {144, 136});
    const Army guards = scene.addArmy(scene.tank(), 1, 1, {80, 136});
    const Army west = scene.addArmy(scene.tank(), 12, 3, {88, 140});
    const Army east = scene.addArmy(scene.tank(), 12, 3, {190, 140});
    scene.command(guards, {.type = net::Cmd::Guard, .param = ward, .order = nullptr}, net::OrderShape::Exact);
    scene.send(west, {220, 160});
    scene.send(east, {50, 160});
    scene.runUntil(4000, [&] { return scene.arrived(east) == 12; });
    scene.expectArrived(east);
    EXPECT_THAT(scene.faults(), IsEmpty()) << scene.reasonsNow();
}

// On a large map a lone unit follows a chain of sectors, which names the passages on its way.
TEST(Admission, HoldsALoneUnitOnALongRoute) {
    test::FlatWorld flat(2, 512);
    World& world = flat.world;
    world.runtime.wantedWorkers = 0;
    setPathfindingMode(world, PathfindingMode::Rirozo);
    // Boxes are given here as corner and size: the first shuts columns 254 to 257 over the full
    // height, and the second opens rows 240 to 242 again. In the reverse order the gap would be
    // shut.
    blockCells(world, {254, 0, 4, 512}, true);
    blockCells(world, {254, 240, 4, 3}, false);
    UnitType& tank = flat.type("tank");
    tank.footprintX = tank.footprintZ = 2;
    // The first starts 24 columns before the wall and the second 33 columns behind it, so the
    // first reaches the gap sooner and the second has to wait.
    const std::int32_t first = flat.add(tank, 230 * cellSize, 241 * cellSize).id,
                       second = flat.add(tank, 290 * cellSize, 241 * cellSize).id;
    orders::order(world, first, 500 * cellSize, 20 * cellSize, false);
    orders::order(world, second, 10 * cellSize, 490 * cellSize, false);

    // Collects everyone who was held in any tick, because the hold is over again by the time of
    // the check.
    std::set<std::int32_t> held;
    for (int tick = 0; tick < 900; ++tick) {
        flat.run(1);
        for (const Member& member : world.navigator->core.members)
            if (member.why == Why::HoldAdmission) held.insert(member.unit);
    }
    EXPECT_THAT(held, testing::Contains(second));
    // Being held must not last: after 900 ticks the second has passed the wall to the west.
    EXPECT_LT(world.unit(second)->x.floorInt(), 254 * cellSize);
}

// Six rows make three lanes for tanks of 2 cells, which begin at rows 140, 142 and 144. A row
// between them would mean that a tank straddles two lanes.
TEST(Gate, IsPassedInAllTheLanesThatItHas) {
    NavScene scene;
    scene.wall(110, 114, {{140, 145}});
    const Army army = scene.addArmy(scene.tank(), 40, 5, {60, 110});
    scene.send(army, {180, 120});
    std::set<std::int32_t> rows;
    // Gathers the row of each cell that a member commits to during the whole run, so an empty lane
    // and a wrong row both show up.
    scene.afterTick.push_back([&] {
        for (const Member& member : scene.world.navigator->core.members)
            if (member.commitCell != noCell) rows.insert(cellOf(member.commitCell, NavScene::side).z);
    });
    scene.runUntilIdle(4000);
    EXPECT_THAT(rows, testing::ElementsAre(140, 142, 144));
    scene.expectArrived(army);
    EXPECT_THAT(scene.faults(), IsEmpty());
}

TEST(Corner, KeepsTheInnerLaneInside) {
    NavScene scene;
    // Everything is closed first and the corridor is then cut out of it: 4 cells wide, east along
    // rows 100 to 103, along columns 121 to 124 to row 140, then east again.
    scene.close({90, 0, 160, 255});
    scene.open({90, 100, 124, 103});
    scene.open({121, 100, 124, 140});
    scene.open({121, 137, 160, 140});
    const Army army = scene.addArmy(scene.tank(), 20, 5, {60, 96});
    scene.send(army, {220, 140});
    std::map<std::int32_t, std::set<std::int32_t>> columnsByRow;
    std::set<std::int32_t> seen;
    scene.afterTick.push_back([&] {
        for (const Member& member : scene.world.navigator->core.members) {
            // Only the first sliding commitment of a unit is noted. The insertion comes last in
            // the condition, so a unit is not marked as seen before it slides.
            if (member.commitCell == noCell || !member.commitSlides || !seen.insert(member.unit).second)
                continue;
            columnsByRow[scene.cellOf(member.unit).z].insert(cellOf(member.commitCell, NavScene::side).x);
        }
    });
    scene.runUntilIdle(5000);
    // At the first bend row 102 is the inner lane and must lead to column 121 on the inner side,
    // while the outer row 100 leads to column 123. If they changed over, the two lanes would
    // cross.
    EXPECT_THAT(columnsByRow[102], testing::ElementsAre(121));
    EXPECT_THAT(columnsByRow[100], testing::ElementsAre(123));
    scene.expectArrived(army);
    EXPECT_THAT(scene.faults(), IsEmpty());
}

// Half the factory is 3 cells or 48 units wide and 2 cells or 32 units deep, so the lane ends at
// 32 + 60 = 92 units from the middle. A margin of 12 widens it to 60 and lengthens it to 104, but
// does not extend it behind the middle.
TEST(ExitLane, RunsFromTheMiddleOfAnOwnFactoryToSixtyUnitsBeyondItsDoor) {
    NavScene scene;
    UnitType& factory = scene.structure(6, 4);
    factory.builder = true;
    const Vec middle = positionOf(scene.unit(scene.place(factory, {100, 100})));
    scene.step();
    struct Case {
        Vec offset;
        int owner, margin;
        bool isIn;
    };
    for (const Case& each : {Case{{48, 92}, 0, 0, true},
                             {{0, 93}, 0, 0, false},
                             {{49, 50}, 0, 0, false},
                             {{-60, 100}, 0, 12, true},
                             {{0, -1}, 0, 12, false},
                             {{0, 50}, 1, 0, false}}) {
        // This tank is never put into the world. It gets just an owner and a position.
        Unit tank;
        tank.owner = each.owner;
        tank.x = Fixed::fromInt(saturate32(middle.x + each.offset.x));
        tank.z = Fixed::fromInt(saturate32(middle.z + each.offset.z));
        EXPECT_EQ(inExitLane(scene.world, tank, each.margin), each.isIn)
            << each.offset.x << ',' << each.offset.z;
    }
}

// Both calls of laneUncross must leave the northern tank with its own place: the first because
// nothing crosses, the second because it undoes the exchange made before it. No tick runs in
// between, so the references stay usable and the tanks do not move.
TEST(Uncrossing, TradesPlacesOnlyWhenTheWaysCross) {
    NavScene scene;
    const Army pair{scene.place(scene.tank(), {100, 100}), scene.place(scene.tank(), {100, 112})};
    scene.send(pair, {112, 107});
    scene.runUntil(5);
    Member &north = scene.world.navigator->core.members[pair[0]],
           &south = scene.world.navigator->core.members[pair[1]];
    const CellIndex own = north.goalCell;
    ASSERT_LT(own, south.goalCell);
    laneUncross(scene.world, scene.unit(north.unit), north);
    EXPECT_EQ(north.goalCell, own);
    exchangePlaces(scene.world, north, south);
    laneUncross(scene.world, scene.unit(north.unit), north);
    EXPECT_EQ(north.goalCell, own);
}

}  // namespace
}  // namespace vh::sim::nav
