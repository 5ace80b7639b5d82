/*
 * Sends crowds to a goal in a simulated world and checks which cells they are given there, how
 * these are packed and who ends up in front. Whole-crowd tests add armies, send them, run ticks up
 * to a limit or an event, and then read members, points and claimed cells straight from the
 * navigator. The others call one function and compare its answer with a slow search or a table of
 * cases. Cells are handed out over several ticks, so it matters at which tick a value is read.
 */
#include "sim/navigator/arrival/formation_cells.h"
#include "sim/navigator/arrival/packing.h"
#include "sim/navigator/arrival/places.h"
#include "sim/navigator/arrival/shared_areas.h"
#include "sim/navigator/ground/planes.h"
#include "sim/navigator/navigator.h"
#include "sim/orders/entry.h"
#include "tests/support/navigator/scene.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <limits>
#include <map>
#include <random>
#include <set>
#include <utility>

namespace vh::sim::nav {
namespace {

using test::Army;
using testing::IsEmpty;

// pointOf asks only the first unit of an army, so it speaks for the whole crowd only if all of it
// was sent to one spot.
struct Parade : test::NavScene {
    Member& memberOf(std::int32_t id) { return world.navigator->core.members[id]; }
    Point& pointOf(const Army& army) { return nav::pointOf(world, memberOf(army.front())); }
    // A slot of 0 or more counts as a cell that has been handed out, and a negative one means that
    // the unit has none yet.
    int placed(const Army& army) {
        return count(army, [&](const Unit& each) { return memberOf(each.id).slot >= 0; });
    }
    // The extra step gives the navigator a tick to take in the order, because the predicate looks
    // up the member and its point at once. The 200 ticks count from after that step and are only a
    // limit.
    void runUntilLaid(const Army& army) {
        step();
        runUntil(now() + 200, [&] { return pointOf(army).laid; });
    }
    // The mean is in cells, not in world units. The army must not be empty, since its size is the
    // divisor.
    double meanX(const Army& army) {
        double sum = 0;
        for (const std::int32_t id : army) sum += cellOf(id).x;
        return sum / static_cast<double>(army.size());
    }
};

// Works on its own copy of the first army. The units of that one stay in front, which decides
// whose point Parade::pointOf finds.
Army joined(Army first, const Army& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

// The large crowd holds only 32 of its 500 cells when its point is laid. The rest follow in later
// ticks, between which the little crowd gets its turn.
TEST(Formation, IsHandedOutInTurnsUntilAllHoldCellsOfTheirOwn) {
    Parade parade;
    const Army large = parade.addArmy(parade.tank(), 500, 20, {20, 20}),
               little = parade.addArmy(parade.tank(), 100, 10, {20, 150});
    parade.send(large, {200, 60});
    parade.send(little, {200, 200});
    parade.runUntilLaid(large);
    EXPECT_EQ(parade.pointOf(large).spread, 491);
    EXPECT_EQ(parade.placed(large), 32);
    // The shape covers just the 32 that are placed so far. The block is 25 tanks across its way
    // and 20 along it, and even these first places must keep that proportion.
    const SlotShape shape = slotShape(parade.world, large.front());
    EXPECT_EQ(shape.placed, 32);
    EXPECT_GT(shape.rmsAcross, shape.rmsAlong) << "25 rows of 20 that go east";

    // The wait ends as soon as nobody in the little crowd is pending. The large crowd must still
    // be unfinished at that very moment, so running on for a fixed time would spoil the comparison
    // below.
    parade.runUntil(parade.now() + 60,
                    [&] { return parade.pointOf(little).laid && parade.pointOf(little).pendingIds.empty(); });
    EXPECT_EQ(parade.pointOf(little).spread, 268);
    EXPECT_EQ(parade.placed(little), 100);
    EXPECT_LT(parade.placed(large), 500) << "the little crowd did not have to wait for the large one";

    parade.runUntil(parade.now() + 60);
    EXPECT_EQ(parade.placed(large), 500);
    // A tank covers 2 by 2 cells, so 500 of them claim 2000 cells if no two overlap.
    EXPECT_EQ(parade.pointOf(large).claimedCells.size(), 4U * 500);
    EXPECT_THAT(parade.world.navigator->arrival.pendingCommands, IsEmpty());
}

// Compares formationCell with a plain search through all cells near the goal, while the disc fills
// up round by round. The seed is fixed, so a failing round comes again in the next run.
TEST(Formation, CellIsTheNearestFreeOneInTheDisc) {
    Parade parade;
    std::mt19937 random(7);
    const auto below = [&](int limit) {
        return static_cast<std::int32_t>(random() % static_cast<unsigned>(limit));
    };
    // The boxes have a radius of 0 or 1 cell and their middles lie in rows and columns 110 to 145,
    // so they punch small holes into the ground round the goal cell (128, 128).
    for (int i = 0; i < 25; ++i) parade.close(boxAround({110 + below(36), 110 + below(36)}, below(2)));
    parade.step();
    const Plane& ground = plane(parade.world, planeFor(parade.world, parade.tank()));
    const Footprint body = bodyOf(ground);
    // The label of open ground far from the boxes. Cells with another label are no candidates,
    // however near they are.
    const std::int32_t label = ground.labelAt(Cell{5, 5});
    Point point;
    point.key = {0, 0, Fixed::fromInt(2048), Fixed::fromInt(2048)};
    point.spread = 200;

    for (int i = 0; i < 120; ++i) {
        // A wish lies up to 350 units off the goal on each axis, but the disc ends at 200. Wishes
        // from outside it must still be answered with a cell inside.
        const Vec wanted = goalOf(point.key) + Vec{below(700) - 350, below(700) - 350};
        // The pair is ordered by distance first and cell index second, so of two cells that are
        // equally near the one with the lower index is expected. If nothing qualifies, noCell
        // stays.
        std::pair best{std::numeric_limits<std::int64_t>::max(), noCell};
        forCells(boxAround({128, 128}, 16), [&](Cell cell) {
            if (ground.labelAt(cell) == label && !point.claimedCells.meets(body.at(cell)) &&
                lengthSq(body.centreAt(cell) - goalOf(point.key)) <= square(point.spread))
                best = std::min(best, {lengthSq(body.centreAt(cell) - wanted), ground.indexOf(cell)});
        });
        ASSERT_EQ(formationCell(parade.world, ground, label, point, wanted), best.second) << i;
        // Each answer is claimed at once, so the next round has fewer cells to choose from. When
        // no body fits any more, both searches must say noCell.
        if (best.second != noCell) point.claimedCells.add(body.at(ground.cellOf(best.second)));
    }
    // With the claims gone the disc has room again, so the noCell below can only come from the
    // distance: a wish 1100 units off is 900 beyond the rim.
    point.claimedCells.clear();
    EXPECT_EQ(formationCell(parade.world, ground, label, point, goalOf(point.key) + Vec{1100, 0}), noCell);
}

// The second order goes to the same spot while the first four already hold cells. The point must
// take in all 34 and grow, instead of keeping a disc that was measured for four.
TEST(Formation, OfAFewIsLaidOutAgainWhenASecondOrderJoinsIt) {
    Parade parade;
    const Army first = parade.addArmy(parade.tank(), 4, 2, {40, 100}),
               second = parade.addArmy(parade.tank(), 30, 5, {40, 110});
    parade.send(first, {100, 105});
    parade.runUntil(5);
    ASSERT_EQ(parade.placed(first), 4);
    // A copy of the number, because the point itself is changed when the second crowd joins.
    const std::int64_t spread = parade.pointOf(first).spread;

    parade.send(second, {100, 105});
    parade.runUntil(60);
    // Comparing addresses shows that both crowds use one and the same point, not two that look
    // alike.
    EXPECT_EQ(&parade.pointOf(first), &parade.pointOf(second));
    EXPECT_GT(parade.pointOf(first).spread, spread);
    EXPECT_EQ(parade.pointOf(first).claimedCells.size(), 4U * 34);
}

// The scouts start 8 columns behind the heavies and have three times their speed. Speed rank 0 is
// the fastest, and a larger x in the layout is further to the front.
TEST(ArrivalLayout, PutsTheFastInFrontAlthoughTheySetOutBehind) {
    Parade parade;
    const Army fast = parade.addArmy(parade.mover("scout", 1, 3), 12, 2, {30, 120});
    const Army slow = parade.addArmy(parade.mover("heavy", 2, 1), 18, 3, {38, 120}),
               army = joined(fast, slow);
    parade.send(army, {140, 128});
    parade.runUntilLaid(army);
    const Point& point = parade.pointOf(army);
    ASSERT_EQ(point.layout.size(), army.size());
    for (const std::int32_t id : fast) EXPECT_EQ(layoutSlotOf(point, id)->speedRank, 0);
    // Goes through all ordered pairs. A faster unit may lie behind a slower one by up to a cell,
    // since bodies of one and two cells do not line up exactly.
    for (const LayoutSlot& one : point.layout)
        for (const LayoutSlot& other : point.layout)
            EXPECT_FALSE(one.speedRank < other.speedRank && one.x < other.x - cellSize);

    // The layout is only a plan. This part checks that the scouts really stand more than 3 cells
    // further east on average when everybody has stopped.
    parade.runUntilIdle(4000);
    parade.expectArrived(army);
    EXPECT_GT(parade.meanX(fast), parade.meanX(slow) + 3);
    EXPECT_THAT(parade.faults(), IsEmpty());
}

// The first case sits right at the limits, with 24 + 24 = 48 members and a fast speed of 2. Each
// other case changes one thing: the speed drops to 1.95, a 49th member comes in, or a wall stands
// close before the goal.
TEST(ArrivalLayout, IsMadeOnlyForSmallCrowdsOfSeveralSpeedsWithRoom) {
    struct Case {
        const char* name;
        int slow;
        float fastSpeed;
        bool behindGap, isLaid;
    };
    const Case cases[] = {{"a third faster", 24, 2, false, true},
                          {"less than a third faster", 24, 1.95f, false, false},
                          {"49 members", 25, 2, false, false},
                          {"right behind a gap", 24, 2, true, false}};
    for (const Case& each : cases) {
        Parade parade;
        // The wall ends at column 136, only 4 columns short of the goal at 140.
        if (each.behindGap) parade.wall(134, 136, {{126, 129}});
        const Army slow = parade.addArmy(parade.tank(), each.slow, 5, {40, 120});
        const Army army =
            joined(slow, parade.addArmy(parade.mover("fast", 2, each.fastSpeed), 24, 4, {60, 120}));
        parade.send(army, {140, 128});
        parade.runUntilLaid(army);
        // The point is laid in every case. An empty layout means that its cells were given out
        // without regard to speed.
        EXPECT_EQ(!parade.pointOf(army).layout.empty(), each.isLaid) << each.name;
    }
}

// Without a wall no entrance may be found. With one it must be near the gap, and members who get
// through early must trade their place for one further from it.
TEST(Entrance, IsFoundOnlyBehindAGapAndThoseWhoPassItFirstGoDeeper) {
    for (const bool hasWall : {false, true}) {
        Parade parade;
        if (hasWall) parade.wall(116, 119, {{126, 130}});
        const Army army = parade.addArmy(parade.tank(), 60, 6, {50, 113});
        parade.send(army, {132, 128});
        parade.runUntil(200);
        const Point& point = parade.pointOf(army);
        const CellIndex door =
            point.groupEntrances.empty() ? noCell : point.groupEntrances.begin()->second.cell;
        // noCell is negative, so the sign alone tells whether there is an entrance.
        ASSERT_EQ(door >= 0, hasWall);
        if (!hasWall) continue;
        EXPECT_LE(cellsBetween(cellOf(door, parade.side), {118, 128}), 4);

        std::map<std::int32_t, Cell> placesBefore;
        int wentDeeper = 0;
        // A squared distance in cells will do, as depths are only compared with each other.
        const auto depthOf = [&](Cell place) {
            const Cell offset = place - cellOf(door, parade.side);
            return lengthSq({offset.x, offset.z});
        };
        // While a member approaches, its latest place is noted. In the first tick after that the
        // note is taken out, so one passage is counted once, and only if the new place is deeper
        // than the noted one.
        parade.afterTick.push_back([&] {
            for (const Member& member : parade.world.navigator->core.members) {
                const Cell place = cellOf(member.goalCell, parade.side);
                if (member.areaEntry == AreaEntry::Approaching) {
                    placesBefore[member.unit] = place;
                } else if (const auto before = placesBefore.extract(member.unit)) {
                    wentDeeper += depthOf(place) > depthOf(before.mapped());
                }
            }
        });
        parade.runUntilIdle(5000);
        EXPECT_GE(wentDeeper, 10);
        EXPECT_GE(parade.count(army, [](const Unit& each) { return each.x.floorInt() > 120 * cellSize; }),
                  55);
    }
}

// Both gaps are 3 rows high, so tanks of 2 cells go through one by one and the crowd jams. If the
// first to arrive stopped on the near side, the places beyond them would stay empty.
TEST(Formation, FillsFromTheFarSideAfterAJamOnTheWay) {
    Parade parade;
    parade.wall(70, 73, {{112, 114}, {141, 143}});
    const Army army = parade.addArmy(parade.tank(), 120, 10, {25, 111});
    parade.send(army, {140, 128});
    parade.runUntil(60);
    std::set<CellIndex> places;
    // The places are noted early on. Later any tank may stand on any of them, because members can
    // swap, and 108 of 120 is nine in ten.
    for (const std::int32_t id : army) places.insert(parade.memberOf(id).goalCell);
    parade.runUntilIdle(6000);
    const auto isOnAPlace = [&](const Unit& each) {
        return places.contains(indexOf(parade.cellOf(each.id), parade.side));
    };
    EXPECT_GE(parade.count(army, isOnAPlace), 108);
}

// The first to meet the enemy stop there, and those who come after them must not plug the gap while there is
// room on the other sides.
TEST(Settling, AnArmyPassesTheGapBeforeItsGoalAlthoughAnEnemyStandsOnThat) {
    Parade parade;
    parade.wall(112, 117, {{126, 129}});
    // Set on the shared tank type, so that the enemy on the goal lasts and keeps the spot taken.
    parade.tank().maxDamage = 30'000;
    Army army = parade.addArmy(parade.tank(), 200, 10, {40, 113});
    army = joined(army, parade.addArmy(parade.mover("giant", 3, 1), 60, 4, {72, 113}));
    parade.place(parade.tank(), {140, 128}, 1);
    parade.send(army, {140, 128});
    parade.runUntilIdle(12'000);
    const auto isThrough = [&](const Unit& each) { return parade.cellOf(each.id).x > 117; };
    // The army has 200 + 60 = 260 units, of which 100 must get past the wall, whose last column is
    // 117.
    EXPECT_GE(parade.count(army, isThrough), 100) << parade.reasonsNow();
}

// Orders of one tick to spots in one cell make one group, but no point that they share.
TEST(SlotSet, GivesUnitsThatWereSentToOneCellPlacesOfTheirOwn) {
    Parade parade;
    const Army army = parade.addArmy(parade.tank(), 6, 2, {90, 124});
    parade.step();
    // No tick passes between these orders. Their spots differ only by the unit id in x.
    for (const std::int32_t id : army)
        orders::order(parade.world, id, 2048.0f + static_cast<float>(id), 2048, false);
    parade.step();
    parade.runUntil(600, [&] { return parade.placed(army) == 6; });
    CellSet taken;
    for (const std::int32_t id : army)
        taken.add(Footprint{2, 2}.at(cellOf(parade.memberOf(id).goalCell, parade.side)));
    // Six bodies of 4 cells give 24 different cells only if none of them overlap.
    EXPECT_EQ(taken.size(), 4U * 6);
    EXPECT_LT(parade.runUntilIdle(1500), 1500);
}

// A quarter more than 4 places is 5, which still has the value 10, while a quarter more than 10
// reaches places of value 20. One Bound goes through all three calls, so a value found for few
// members must not be returned for more.
TEST(PackedBound, IsTheValueOfTheLastOfAQuarterMorePlaces) {
    Parade parade;
    const Army army = parade.addArmy(parade.tank(), 20, 5, {100, 120});
    parade.send(army, {128, 128});
    parade.runUntil(60);
    Group& group = parade.world.navigator->core.groups[parade.memberOf(army.front()).groupId];
    Bound bound;
    for (const auto& [members, value] : {std::pair{2, 10U}, {4, 10U}, {10, 20U}})
        EXPECT_EQ(packedBound(parade.world, group, bound, group.goalCell, members), value) << members;
}

// sharedArea changes its arguments: on a merge the later command takes over the id and the
// position of the earlier one, and otherwise both stay as they were. The limit is inclusive:
// exactly one cell apart merges, and the smallest Fixed step more does not.
TEST(SharedArea, MergesWithALiveCommandOfThePlayerWithinACell) {
    constexpr std::uint32_t earlier = 0x80000001, later = 0x80000002;
    constexpr Fixed x = Fixed::fromInt(800), z = Fixed::fromInt(400), cell = Fixed::fromInt(cellSize);
    struct Case {
        std::int32_t player;
        Fixed apart;
        bool isLive, merges;
    };
    for (const Case& each : {Case{0, cell, true, true},
                             {0, cell + Fixed::fromRaw(1), true, false},
                             {1, Fixed(), true, false},
                             {0, Fixed(), false, false}}) {
        Navigator nav;
        SharedArea first{earlier, x, z}, second{later, x + each.apart, z};
        sharedArea(nav, 0, first.commandId, first.x, first.z);
        // An anchor count at the first area's position is what makes its command live. It is set
        // between the two calls, so only the second can meet it.
        if (each.isLive) nav.core.anchorCounts[{0, x, z}] = 1;
        sharedArea(nav, each.player, second.commandId, second.x, second.z);
        EXPECT_EQ(second.commandId, each.merges ? earlier : later);
        EXPECT_EQ(second.x, each.merges ? x : x + each.apart);
    }
}

}  // namespace
}  // namespace vh::sim::nav
