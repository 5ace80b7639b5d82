/*
 * Checks who is a member of the navigator and for how long. Two container tests come first, for
 * the map by id and the set of cells that such bookkeeping needs. The others play small scenes: an
 * order goes to an army, the scene runs for some ticks, and the counts of members, groups, points
 * and soft cells or the final positions are compared. Units also leave in mid-journey by being
 * stopped, killed or handed over, and nothing of them may stay behind in the shared state.
 */
#include "sim/build/build_orders.h"
#include "sim/build/ownership.h"
#include "sim/combat/stop.h"
#include "sim/missions/cargo_orders.h"
#include "sim/navigator/navigator.h"
#include "sim/world/navigator/navigator_state.h"
#include "tests/support/demo_match.h"
#include "tests/support/navigator/scene.h"

#include <gtest/gtest.h>
#include <random>
#include <set>

namespace vh::sim::nav {
namespace {

using test::Army;
using test::NavScene;

TEST(IdMap, AWalkSurvivesChangesAndRecordsStayWhereTheyAre) {
    IdMap<int> map;
    for (const int id : {700, 3, 64, 63}) map.obtain(id) = id;
    const int* const kept = map.find(700);
    std::vector<int> seen;
    // The walk goes in ascending order of ids. While it stands on 3, that record and 64 ahead of
    // it are erased and three are added: 65 and 5000 lie ahead and are still visited, 1 lies
    // behind and is not.
    for (const int id : map) {
        seen.push_back(id);
        if (id != 3) continue;
        map.erase(3);
        map.erase(64);
        for (const int late : {1, 65, 5000}) map.obtain(late) = late;
    }
    EXPECT_EQ(seen, (std::vector{3, 63, 65, 700, 5000}));
    // Making room for 5000 must not move the record of 700, since callers may hold pointers to it.
    EXPECT_EQ(map.find(700), kept);
    EXPECT_FALSE(map.find(-1) || map.find(64) || map.find(1 << 30));
}

TEST(CellSet, AnswersLikeAPlainSetWhileItsWindowGrows) {
    std::mt19937 random(1);
    const auto below = [&](int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); };
    CellSet cells;
    std::set<std::size_t> plain;
    for (int round = 0; round < 3000; ++round) {
        // The reach grows from 2 to 151 cells around (200, 200), so the early rectangles fall
        // close together and later ones lie outside what the set has covered so far.
        const int reach = 2 + round / 20;
        const CellRect rect{200 - reach + below(2 * reach), 200 - reach + below(2 * reach), 1 + below(8),
                            1 + below(8)};
        bool meets = false;
        eachCell(rect, 512, 512, [&](std::size_t cell) { meets |= plain.contains(cell); });
        ASSERT_EQ(cells.meets(rect), meets) << round;
        // A rectangle is added only if none of its cells is held, but removed as soon as one is,
        // so removal must cope with cells that are absent. The plain set does the same, which
        // makes the sizes comparable at the end.
        meets ? cells.remove(rect) : cells.add(rect);
        eachCell(rect, 512, 512,
                 [&](std::size_t cell) { meets ? void(plain.erase(cell)) : void(plain.insert(cell)); });
    }
    EXPECT_EQ(cells.size(), plain.size());
}

TEST(Registration, OneOrderMakesOnePointAndAGroupForEachSize) {
    NavScene scene;
    Army army = scene.addArmy(scene.tank(), 20, 5, {40, 100});
    for (const std::int32_t id : scene.addArmy(scene.mover("scout", 1, 2), 10, 5, {40, 120}))
        army.push_back(id);
    scene.send(army, {120, 110});
    scene.run(3);
    const Core& core = scene.world.navigator->core;
    // 20 tanks and 10 scouts make 30 members. The two body sizes need a group each, but both share
    // the point of the one order.
    EXPECT_EQ(core.members.size(), 30U);
    EXPECT_EQ(core.groups.size(), 2U);
    EXPECT_EQ(core.points.byKey.size(), 1U);
}

TEST(Registration, ThoseBeyondTheBudgetWaitTheirTurnUnlessTheyAreStopped) {
    NavScene scene({.budgetDiv = 1024});  // Four registrations a tick.
    const Army army = scene.addArmy(scene.tank(), 40, 5, {40, 100});
    scene.send(army, {90, 110});
    const Core& core = scene.world.navigator->core;
    scene.runUntil(3000, [&] { return !core.members.empty(); });
    // The first unit is in while the last still waits; only then does the stop below hit a unit
    // that is queued and not yet a member.
    ASSERT_TRUE(core.members.contains(army.front()) && core.isPending(army.back()));
    combat::stop(scene.world, army.back());
    // At four a tick, the at most 36 units still waiting need 9 ticks, so 12 are enough.
    scene.run(12);
    EXPECT_EQ(core.members.size(), 39U);
    // The stopped unit must also give up its share in the count of its command, or that entry
    // would never go away.
    EXPECT_TRUE(core.queue.empty() && scene.world.navigator->arrival.commandCounts.empty());
}

TEST(Membership, NothingIsLeftOfUnitsThatAreStoppedKilledOrGivenAway) {
    NavScene scene;
    const Army army = scene.addArmy(scene.tank(), 30, 5, {40, 100});
    scene.send(army, {70, 110});
    scene.runUntil(200);
    for (std::size_t i = 0; i < army.size(); ++i) {
        if (i % 3 == 0) combat::stop(scene.world, army[i]);
        if (i % 3 == 1) scene.kill(army[i]);
        if (i % 3 == 2) build::changeOwner(scene.world, *scene.world.unit(army[i]), 1);
    }
    scene.expectRest();
    EXPECT_EQ(scene.faults(), std::vector<std::string>());
    // Ten units were killed, which leaves 20 that stand on 2 by 2 cells each. The dead hold no
    // cells any more, while those given away still do.
    EXPECT_EQ(scene.world.navigator->soft.softCells, 20U * 4);
}

// No body may touch the last row or column of a map.
TEST(Registration, AClickOnTheRimOrBeyondItLeadsToTheNearestGround) {
    for (const Cell click : {Cell{255, 255}, Cell{400, 230}, Cell{230, 255}}) {
        NavScene scene;
        const Army army = scene.addArmy(scene.tank(), 9, 3, {220, 220});
        scene.send(army, click);
        EXPECT_LT(scene.runUntilIdle(3000), 1200);
        // A tank is two cells wide, so 253 is the highest low corner that keeps it off row and
        // column 255. The click at (400, 230) thus counts as (253, 230).
        const Cell rim{std::min(click.x, 253), std::min(click.z, 253)};
        for (const std::int32_t id : army)
            EXPECT_LE(cellsBetween(scene.cellOf(id), rim), 10) << click.x << ' ' << id;
    }
}

TEST(Registration, ABargeGoesToTheShoreThatIsNearestToItsCargoAndToWhereThatIsToGo) {
    test::DemoMatch match("sevenweirs", 2, PathfindingMode::Rirozo);
    World& world = match.world;
    const std::int32_t tank = match.addRows("tartnk", 1, 1, 640, 1920, 0).front();
    const std::int32_t barge = match.addRows("tarbar", 1, 1, 1100, 1990, 0).front();
    transports::loadInto(world, tank, barge, false);
    transports::unloadAt(world, barge, 1600, 1700, true);
    // The loop ends when the barge has carried out its orders. The limit makes a barge that is
    // stuck fail on the tank's position instead of hanging the test.
    for (int tick = 0; tick < 3000 && !world.unit(barge)->orders.empty(); ++tick) world.tick();
    EXPECT_LE(
        distanceSq(world.unit(tank)->x, world.unit(tank)->z, Fixed::fromInt(1600), Fixed::fromInt(1700)), 32);
}

TEST(Registration, ABuilderOnPatrolStaysTheSameMemberWhileItLooksForWork) {
    NavScene scene;
    UnitType& builder = scene.mover("builder", 2, 1.5f);
    builder.builder = true;
    builder.canReclamate = 1;
    builder.workerTime = 100;
    const std::int32_t id = scene.place(builder, {60, 100});
    scene.send({id}, {100, 101}, net::Cmd::Patrol);
    // The inner lambda copies x, because the parameter is gone by the time the scene calls it.
    const auto isAt = [&](int x) { return [&, x] { return std::abs(scene.cellOf(id).x - x) <= 2; }; };
    EXPECT_LT(scene.runUntil(3000, isAt(99)), 700);
    EXPECT_LT(scene.runUntil(3000, isAt(60)), 1500);
    // A builder that registered anew each time it looked for work would soon exceed this.
    EXPECT_LE(scene.world.navigator->stats.registrations, 3U);
}

TEST(Registration, ABuilderGoesRoundToTheFarSidesOfItsSiteWhenTheNearOnesAreBuiltOver) {
    NavScene scene;
    UnitType &hut = scene.structure(4, 4), &builder = scene.mover("builder", 2, 1.5f);
    builder.builder = true;
    builder.workerTime = 100;
    builder.buildDistance = 10;
    builder.buildOptions = {hut.name};
    build::queueBuild(scene.world, scene.place(builder, {100, 108}), &hut, 120 * 16, 128 * 16, false, {});
    scene.runUntil(60);
    // The builder comes from lower x and z, and is already under way when these two strips close
    // the sides of the site that face it.
    scene.close({116, 122, 130, 125});
    scene.close({116, 122, 117, 135});
    // The builder is one unit, so a second one in the roster means that the hut was begun.
    EXPECT_LT(scene.runUntil(2000, [&] { return scene.world.roster.units.size() == 2; }), 800);
}

TEST(Following, GuardsKeepUpWithTheirWardAndRestWhenItDoes) {
    NavScene scene;
    // The wall lies between the ward's start at x 60 and its goal at x 140, so the guards have to
    // follow it through the gap.
    scene.wall(100, 101, {{150, 155}});
    const std::int32_t ward = scene.place(scene.mover("ward", 2, 1), {60, 128});
    const Army guards = scene.addArmy(scene.tank(), 6, 3, {40, 126});
    scene.command(guards, {.type = net::Cmd::Guard, .param = ward}, net::OrderShape::Exact);
    scene.send({ward}, {140, 128});
    scene.runUntil(3000);
    for (const std::int32_t id : guards) {
        EXPECT_LE(cellsBetween(scene.cellOf(id), scene.cellOf(ward)), 10);
        EXPECT_EQ(scene.unit(id).speed, Fixed());
        // A guard at rest keeps its order; standing still must not end it.
        EXPECT_FALSE(scene.unit(id).orders.empty());
    }
    EXPECT_EQ(scene.faults(), std::vector<std::string>());
}

}  // namespace
}  // namespace vh::sim::nav
