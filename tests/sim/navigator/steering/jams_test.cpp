/*
 * Checks what happens when units block each other in an alley: they trade places with friends,
 * wait behind enemies, or drop their orders when a queue never moves. The helpers at the top build
 * an alley of a given width, place armed units in its first row and give them one of three
 * errands. The tests then run the scene and look at which end of the alley the units have come
 * out, often with the limits of the run as a measure of patience.
 */
#include "sim/navigator/rings/geometry.h"
#include "sim/navigator/steering/remedies/yields.h"
#include "sim/world/navigator/navigator_state.h"
#include "tests/sim/combat/arms.h"
#include "tests/support/navigator/scene.h"

#include <gmock/gmock.h>

namespace vh::sim::nav {
namespace {

using test::Army;
using test::NavScene;
using testing::IsEmpty;

// It lies between two sector borders, where nobody gives out turns.
constexpr int alleyStart = 102, alleyEnd = 121, alleyRow = 50;

void buildAlley(NavScene& scene, int width) {
    // The last row counts as open, so a width of 2 leaves rows 50 and 51.
    scene.wall(alleyStart, alleyEnd, {{alleyRow, alleyRow + width - 1}});
}

std::int32_t placeArmed(NavScene& scene, int size, int x) {
    // The name contains the size, so that each size gets a type of its own. Damage of 1 against
    // the 30,000 of a fort keeps an attack order from ending early because its target is
    // destroyed.
    UnitType& type = scene.mover("gunner" + std::to_string(size), size, 1.5f);
    type.weapons = {test::beam(100)};
    type.weapons[0].defaultDamage = 1;
    return scene.place(type, {x, alleyRow});
}

std::int32_t placeFort(NavScene& scene, Cell corner) {
    UnitType& fort = scene.structure(2, 2);
    fort.maxDamage = 30'000;
    return scene.place(fort, corner, 1);
}

enum class Errand { Move, Fight, Attack };

void dispatch(NavScene& scene, std::int32_t id, Errand errand, Cell goal) {
    // An attack needs something to attack, so each call with this errand also sets up a new enemy
    // fort at the goal.
    if (errand == Errand::Attack) return scene.attack({id}, placeFort(scene, goal));
    scene.send({id}, goal, errand == Errand::Move ? net::Cmd::Move : net::Cmd::AttackMove);
}

TEST(Trades, FilesThatMeetInAnAlleyGetPastEachOtherWhateverTheirSizesAndOrders) {
    using enum Errand;
    // The alley is as wide as the eastbound units, which are never the smaller ones. No two that
    // meet can pass side by side: sizes 3 and 2 would need five rows where there are three.
    const struct {
        int eastSize, westSize;
        Errand east, west;
    } cases[] = {{2, 2, Attack, Attack},
                 {2, 2, Attack, Move},
                 {3, 2, Attack, Fight},
                 {3, 2, Move, Move},
                 {3, 2, Fight, Fight}};
    for (const auto& c : cases) {
        NavScene scene;
        buildAlley(scene, c.eastSize);
        Army eastbound, westbound;
        for (int i = 0; i < 2; ++i) {
            // The four start inside the alley, at columns 107 and 103 against 114 and 118, so they
            // meet before either side can wait outside.
            eastbound.push_back(placeArmed(scene, c.eastSize, 107 - 4 * i));
            westbound.push_back(placeArmed(scene, c.westSize, 114 + 4 * i));
            dispatch(scene, eastbound.back(), c.east, {170, 40 + 20 * i});
            dispatch(scene, westbound.back(), c.west, {50, 40 + 20 * i});
        }
        const auto areThrough = [&] {
            return scene.count(eastbound, [&](const Unit& u) { return scene.cellOf(u.id).x > alleyEnd; }) ==
                       2 &&
                   scene.count(westbound, [&](const Unit& u) { return scene.cellOf(u.id).x < alleyStart; }) ==
                       2;
        };
        // The difference of the pointers is the index of the case in the table.
        EXPECT_LT(scene.runUntil(2400, areThrough), 2400) << &c - cases << ": " << scene.reasonsNow();
        EXPECT_THAT(scene.faults(), IsEmpty());
    }
}

// In a jam of thousands a member looks for trades every 128 ticks only, so each begins at another moment.
TEST(Trades, LeadPastAnIdleFriendBeforeAMemberGivesUpAlsoInALargeJam) {
    constexpr int alleys = 16;
    NavScene scene;
    std::vector<std::pair<int, int>> rows;
    for (int i = 0; i < alleys; ++i) rows.emplace_back(20 + 8 * i, 21 + 8 * i);
    scene.wall(60, 139, rows);
    Army idle, tanks;
    for (const auto& [row, _] : rows) idle.push_back(scene.place(scene.tank(), {126, row}));
    // The tanks are placed in a loop of their own to give them consecutive ids, on which the
    // timing of the orders below relies.
    for (const auto& [row, _] : rows) tanks.push_back(scene.place(scene.tank(), {110, row}));
    scene.step();
    for (const std::int32_t id : idle)  // It has made way before, and does not do so again.
        part(scene.world, scene.unit(id), 0, scene.cellOf(id) + Cell{1, 0});
    // The large jam is only pretended: 2,100 standstills are recorded under ids that no unit of
    // the scene has.
    constexpr std::int32_t noUnits = 10'000;
    for (std::int32_t id = noUnits; id < noUnits + 2100; ++id)
        scene.world.navigator->steering.standstills.obtain(id);
    // Sixteen starts at intervals of eight ticks cover the whole round of 128, so that the tanks
    // meet their idle friends at evenly spread moments of it.
    for (int i = 0; i < alleys; ++i) {
        scene.runUntil(400 + 7 * i);  // With their ids, that puts them eight ticks apart.
        scene.send({tanks[at(i)]}, {170, rows[at(i)].first + 1});
    }
    scene.runUntilIdle(3000);
    EXPECT_EQ(scene.arrived(tanks), alleys);
}

TEST(Trades, NewOrdersDoNotPutThemOff) {
    NavScene scene;
    buildAlley(scene, 3);
    const std::int32_t large = placeArmed(scene, 3, 108), little = placeArmed(scene, 2, 112);
    // Both get the same orders again every 200 ticks, ten times in all. If a new order began the
    // wait for a trade anew, the two would still face each other at the end.
    while (scene.now() < 2000) {
        dispatch(scene, large, Errand::Fight, {170, 50});
        dispatch(scene, little, Errand::Fight, {50, 50});
        scene.runUntil(scene.now() + 200);
    }
    EXPECT_GT(scene.cellOf(large).x, alleyEnd);
    EXPECT_LT(scene.cellOf(little).x, alleyStart);
}

// Every pair that met would otherwise wait out its patience anew, which takes 6,000 ticks.
TEST(Trades, TwoMixedCrowdsWorkTheirWayThroughEachOther) {
    NavScene scene;
    buildAlley(scene, 5);
    UnitType& truck = scene.mover("truck", 2, 1.2f);
    truck.maxSlope = scene.tank().maxSlope - 1;
    // Two of the size 3 do not fit side by side into the five rows of the alley, but one of them
    // and a smaller one do.
    const UnitType* const types[] = {&scene.tank(), &truck, &scene.mover("giant", 3, 1.1f)};
    Army all;
    for (int i = 0; i < 60; ++i) {
        // Even numbers go east and odd ones west, in five ranks of six for each side. Unit 0
        // starts at 110 - 16 = 94 and goes to 110 + 70 = 180, while unit 59, in rank 4, starts at
        // 138 and goes to 60. The ranks in front have the farther goals, so that they do not stop
        // in the way of those behind.
        const int way = i % 2 == 0 ? 1 : -1, rank = i / 12, file = i / 2 % 6;
        all.push_back(scene.place(*types[i % 3], {110 - way * (16 + 3 * rank), 43 + 3 * file}));
        scene.send({all.back()}, {110 + way * (70 - 5 * rank), 38 + 5 * file});
        // One step after each order gives the units different starting ticks.
        scene.step();
    }
    EXPECT_LT(scene.runUntilIdle(12'000), 4800);
    EXPECT_EQ(scene.world.navigator->stats.standDowns, 0U);
    EXPECT_THAT(scene.faults(), IsEmpty());
}

// The large one has no room beside those who stand by the wall, and waits there for a way to open.
TEST(Trades, AnAttackerThatPlugsAnAlleyLetsSmallerOnesThrough) {
    NavScene scene;
    buildAlley(scene, 3);
    const UnitType& post = scene.mover("post", 1, 1.0f);
    // The posts take the third row at columns 114 to 117 and, being unfinished, stay there. The
    // two rows left are too few for the plug of size 3 but enough for a unit of size 2.
    for (int x = 114; x < 118; ++x)
        scene.world.unit(scene.place(post, {x, alleyRow + 2}))->underConstruction = true;
    const std::int32_t plug = placeArmed(scene, 3, 108);
    dispatch(scene, plug, Errand::Attack, {170, 50});
    const Army tanks = scene.addArmy(scene.tank(), 3, 3, {90, alleyRow});
    scene.send(tanks, {140, 51});
    scene.runUntil(4000, [&] { return scene.arrived(tanks) == 3; });
    EXPECT_EQ(scene.arrived(tanks), 3) << scene.reasonsNow();
    EXPECT_THAT(scene.faults(), IsEmpty());
}

TEST(Trades, AnAttackerGetsPastIdleFriendsButNeverPastAnEnemy) {
    for (const int owner : {0, 1}) {
        NavScene scene;
        buildAlley(scene, 2);
        // The tanks in the way must not be shot down, or the attacker would get past the enemy
        // without any trade.
        scene.tank().maxDamage = 30'000;
        scene.place(scene.tank(), {110, alleyRow});
        // Only the second tank changes its owner. The first is a friend in both runs, so the
        // attacker may pass that one but has to stop at an enemy.
        scene.place(scene.tank(), {112, alleyRow}, owner);
        const std::int32_t attacker = placeArmed(scene, 2, 104);
        dispatch(scene, attacker, Errand::Attack, {170, 50});
        scene.runUntil(1500);
        EXPECT_EQ(scene.cellOf(attacker).x > 112, owner == 0);
        EXPECT_THAT(scene.faults(), IsEmpty());
    }
}

// Those who stand there have no room to step aside and no order for which they would move.
TEST(Trades, NobodyGivesUpBeforeAGateInWhichFriendsStandIdle) {
    for (const net::Cmd verb : {net::Cmd::Move, net::Cmd::AttackMove}) {
        for (const int idle : {1, 5}) {
            NavScene scene;
            buildAlley(scene, 2);
            // Five of them, at columns 105 to 117, fill nearly the whole alley, so the tanks have
            // to get past one after another.
            for (int i = 0; i < idle; ++i) scene.place(scene.tank(), {105 + 3 * i, alleyRow});
            const Army tanks = scene.addArmy(scene.tank(), 3, 3, {90, alleyRow});
            scene.send(tanks, {150, 51}, verb);
            scene.runUntilIdle(6000);
            EXPECT_EQ(scene.arrived(tanks), 3) << idle << ": " << scene.reasonsNow();
            EXPECT_THAT(scene.faults(), IsEmpty());
        }
    }
}

// Nobody can trade places with an unfinished unit. Each new order of the one in front looks like a sign of
// life.
TEST(Standstills, OrdersEndInAQueueThatNeverMoves) {
    for (const Errand errand : {Errand::Move, Errand::Attack}) {
        NavScene scene;
        buildAlley(scene, 2);
        // The unfinished tank closes both rows for good, and the two gunners queue up behind it.
        scene.world.unit(scene.place(scene.tank(), {110, alleyRow}))->underConstruction = true;
        const std::int32_t first = placeArmed(scene, 2, 108), second = placeArmed(scene, 2, 106);
        dispatch(scene, second, errand, {170, 50});
        const auto hasEnded = [&] { return scene.unit(second).orders.empty(); };
        while (scene.now() < 6000 && !hasEnded()) {
            dispatch(scene, first, Errand::Fight, {170, 60});
            scene.world.navigator->steering.standstills.erase(first);  // As if another had taken its place.
            // The condition stops the run in the very tick in which the order ends, so the bounds
            // below apply to that tick and not to the end of a round of 200. If the order never
            // ended, the loop would stop at 6000 and miss the upper bound.
            scene.runUntil(scene.now() + 200, hasEnded);
        }
        EXPECT_GT(scene.now(), 4800);
        EXPECT_LT(scene.now(), 5000);
    }
}

TEST(Standstills, NoOrderEndsInAQueueBehindAnEnemy) {
    NavScene scene;
    buildAlley(scene, 2);
    scene.place(scene.tank(), {110, alleyRow}, 1);
    const Army queue = scene.addArmy(scene.tank(), 3, 3, {101, alleyRow});
    scene.send(queue, {170, 50});
    // This is well past the 4,800 to 5,000 ticks after which the test above sees an order end
    // behind a friend.
    scene.runUntil(6000);
    EXPECT_EQ(scene.count(queue, [](const Unit& tank) { return tank.orders.empty(); }), 0);
    EXPECT_EQ(scene.world.navigator->stats.trades, 0U);
}

}  // namespace
}  // namespace vh::sim::nav
