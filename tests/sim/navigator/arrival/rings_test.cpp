/*
 * Lets tanks attack a fort and checks the ring of places that their group lays round it: which
 * places can fire, who gets which, and what becomes of them when walls rise or fall. Siege puts up
 * the fort at once and the army only in begin, which also runs ten ticks, so tests change the
 * ground before or after that call depending on whether the ring should know of it. A hook gathers
 * who has fired, and that number tells whether the ring was really filled.
 */
#include "sim/combat/ranges.h"
#include "sim/navigator/arrival/places.h"
#include "sim/navigator/arrival/ring_claims.h"
#include "sim/navigator/ground/planes.h"
#include "sim/navigator/rings/ring_shape.h"
#include "tests/sim/combat/arms.h"
#include "tests/support/navigator/scene.h"

#include <algorithm>
#include <cmath>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <numbers>
#include <set>
#include <vector>

namespace vh::sim::nav {
namespace {

using testing::IsEmpty;

constexpr std::int32_t range = 260;
// The geometry in these tests counts on this body, so it must agree with the footprint of the tank
// type.
constexpr Footprint tankBody{2, 2};

// Tanks from the west attack a fort whose middle is on the corner of cell (128, 128).
struct Siege : test::NavScene {
    // A shot does 1 damage against 30000, so the fort outlives each siege. The types are set up
    // before the fort is placed, and the hook does nothing while the army is empty.
    Siege() {
        tank().weapons = {test::beam(range)};
        tank().weapons[0].defaultDamage = 1;
        structure(4, 4).maxDamage = 30'000;
        tank().turnInPlaceRate = 420;
        fort = place(structure(4, 4), {126, 126}, 1);
        afterTick.push_back([this] {
            for (const std::int32_t id : army)
                if (unit(id).weapons.firedThisTick) fired.insert(id);
        });
    }

    // Centres the block on row 128. At 3 rows for each line of four, 16 tanks take 12 rows and
    // start at 128 - 6 = 122.
    void begin(int tanks) {
        army = addArmy(tank(), tanks, 4, {80, 128 - 3 * tanks / 8});
        attack(army, fort);
        runUntil(now() + 10);
    }

    // The order matters: the grown box is closed, the yard is cut out of it, which leaves a wall 2
    // cells thick, and then the fort's own cells are closed again, because opening the yard freed
    // them too.
    void enclose(const Box& yard) {
        close(yard.grown(2));
        open(yard);
        close({126, 126, 129, 129});
    }

    Member& memberOf(std::int32_t id) { return world.navigator->core.members[id]; }
    // Goes by the first tank, so it needs an army that has been sent off by begin.
    Group& group() { return world.navigator->core.groups[memberOf(army.front()).groupId]; }
    Cell placeAt(std::size_t place) { return nav::cellOf(group().ring.cells[place], side); }
    // Measures from the middle of a tank's body, not from its corner cell, and leaves the square,
    // to be compared with squared ranges.
    std::int64_t distanceSqOf(Cell cell) {
        return lengthSq(tankBody.centreAt(cell) - positionOf(unit(fort)));
    }
    bool seesFortFrom(Cell cell) {
        return combat::combatLineOfSight(world, tank(), centreOf(cell.x, 2), centreOf(cell.z, 2), unit(fort));
    }

    std::int32_t fort = 0;
    test::Army army;
    std::set<std::int32_t> fired;
};

// The circle is walked from just beside the back, through the front, to just before the back
// again, and the angle must grow at each step.
TEST(RingAngle, GrowsOnceRoundTheTargetFromBehind) {
    Ring ring;
    ring.frontX = -300;
    ring.frontZ = 400;
    const double front = std::atan2(400.0, -300.0);
    std::vector<std::int32_t> angles;
    for (int degrees = 179; degrees > -180; --degrees) {
        const double angle = front + degrees * std::numbers::pi / 180;
        angles.push_back(
            ringAngle(ring, {std::lround(1000 * std::cos(angle)), std::lround(1000 * std::sin(angle))}));
    }
    // Finds the first neighbours that do not grow, so equal angles fail as well.
    EXPECT_EQ(std::ranges::adjacent_find(angles, std::greater_equal()), angles.end());
    // The front itself is 0 and the back is the lowest value, two quarters below it. Length plays
    // no part: (-3, 4) points the same way as the front at (-300, 400).
    EXPECT_EQ(ringAngle(ring, {-3, 4}), 0);
    EXPECT_EQ(ringAngle(ring, {3, -4}), -2 * ringQuarter);
}

// The walls of the third case leave only the eastern side open, while the tanks come from the
// west. With 100 tanks the usual depth does not suffice, and innerOverride shows that the ring was
// widened inwards.
TEST(Ring, HasPlacesThatSuitTheirBandAndLeavesNoRoomUnused) {
    struct Case {
        const char* name;
        std::vector<Box> walls;
        int tanks;
        bool hasBlind, isWidened;
    };
    const Case cases[] = {{"open ground", {}, 12, false, false},
                          {"more tanks than the rim holds", {}, 100, false, true},
                          {"a wall that hides most of the fort",
                           {{122, 122, 122, 133}, {122, 122, 133, 122}, {122, 133, 133, 133}},
                           12,
                           true,
                           false}};
    for (const Case& each : cases) {
        SCOPED_TRACE(each.name);
        Siege siege;
        for (const Box& wall : each.walls) siege.close(wall);
        siege.begin(each.tanks);
        const Ring& ring = siege.group().ring;
        ASSERT_TRUE(ring.exists());
        EXPECT_EQ(ring.hasBlind, each.hasBlind);
        EXPECT_EQ(ring.innerOverride != 0, each.isWidened);
        EXPECT_GE(ring.firingCount, each.tanks);
        EXPECT_EQ(std::ssize(siege.group().seeds), ring.firingCount);

        CellSet taken, firing;
        // A place is in the firing band exactly when it has both reach and sight, and in an outer
        // band exactly when it is out of reach. One within reach but without sight belongs to
        // neither.
        for (std::size_t place = 0; place < ring.cells.size(); ++place) {
            const Cell cell = siege.placeAt(place);
            EXPECT_FALSE(taken.meets(tankBody.at(cell)));
            taken.add(tankBody.at(cell));
            if (ring.bands[place] == band::firing) firing.add(tankBody.at(cell));
            const bool inReach = siege.distanceSqOf(cell) <= square(range);
            EXPECT_EQ(ring.bands[place] == band::firing, inReach && siege.seesFortFrom(cell));
            EXPECT_EQ(ring.bands[place] >= band::firstOuter, !inReach);
        }
        const Plane& ground = plane(siege.world, siege.group().plane);
        // Tries each cell between 212 and 260 units where a tank could stand and fire. Its body
        // must touch a firing place, or one more would have fitted there.
        forCells(boxAround({128, 128}, 20), [&](Cell cell) {
            const std::int64_t distanceSq = siege.distanceSqOf(cell);
            if (distanceSq < square(range - 48) || distanceSq > square(range) || !ground.fitsAt(cell) ||
                !siege.seesFortFrom(cell))
                return;
            EXPECT_TRUE(firing.meets(tankBody.at(cell))) << cell.x << ',' << cell.z;
        });
    }
}

// Sorts the tanks by their angle as seen from the fort. Their slots must then be in order too, for
// otherwise two of them would have to cross on the way.
TEST(Ring, IsSharedOutOnTheNearSideAndWithoutCrossings) {
    Siege siege;
    siege.begin(16);
    const Ring& ring = siege.group().ring;
    std::vector<std::pair<std::int32_t, std::int32_t>> anglesAndPlaces;
    for (const std::int32_t id : siege.army) {
        const Member& member = siege.memberOf(id);
        ASSERT_TRUE(holdsRingPlace(ring, member));
        EXPECT_LT(siege.placeAt(at(member.slot)).x, 128);
        anglesAndPlaces.emplace_back(ringAngle(ring, positionOf(siege.unit(id)) - middleOf(ring)),
                                     member.slot);
    }
    std::ranges::sort(anglesAndPlaces);
    EXPECT_TRUE(std::ranges::is_sorted(anglesAndPlaces, {}, [](const auto& each) { return each.second; }));
}

// No place has a line of fire here, so the ring is laid without asking for one. The tanks must
// come to rest round the yard instead of searching for a better place without end.
TEST(Ring, FormsWithoutLinesOfFireRoundATargetThatIsScreenedOnAllSides) {
    Siege siege;
    siege.enclose({124, 124, 131, 131});
    siege.begin(8);
    EXPECT_TRUE(siege.group().ring.clearLineDropped);
    siege.runUntil(1500);
    EXPECT_THAT(siege.fired, IsEmpty());
    EXPECT_EQ(siege.count(siege.army, [](const Unit& each) { return each.speed > Fixed(); }), 0)
        << siege.reasonsNow();
    EXPECT_THAT(siege.faults(), IsEmpty());
}

// The cell beside the fort that the group heads for jumps when wrecks fall there. The ring must not.
TEST(Ring, StaysRoundItsTargetWhenTheGroundBesideThatCloses) {
    Siege siege;
    siege.begin(12);
    // Goal and places are copied before the ground closes, as the group changes its own.
    const CellIndex goal = siege.group().goalCell;
    const std::vector<CellIndex> places = siege.group().ring.cells;
    siege.close(boxAround(nav::cellOf(goal, Siege::side), 2));
    siege.runUntil(60);
    // Without a new goal cell the test would prove nothing, so this is checked first.
    ASSERT_NE(siege.group().goalCell, goal);
    EXPECT_EQ(siege.group().ring.cells, places);
}

TEST(Ring, IsMadeAnewWhenAWallHasScreenedThePlacesOfAllItsMembers) {
    Siege siege;
    siege.begin(3);
    // The wall rises after begin, when the ring has already been laid in the open. All three can
    // fire in the end only if they get other places.
    siege.close({122, 120, 123, 135});
    siege.runUntil(1800);
    EXPECT_EQ(siege.fired.size(), siege.army.size());
}

TEST(Ring, FillsAgainWhenTheWallFallsAndDoesSoInACopyToo) {
    Siege siege;
    const Box wall{120, 112, 121, 144};
    siege.close(wall);
    siege.begin(20);
    siege.runUntil(400);
    siege.open(wall);
    // The copy is made right after the wall is gone and before the next tick, so it too must
    // notice the change by itself.
    siege.addTwin(0);
    siege.runUntil(1500);
    EXPECT_EQ(siege.fired.size(), siege.army.size());
    EXPECT_THAT(siege.faults(), IsEmpty());
}

// The gate is 3 rows high in the western wall, so the tanks enter one at a time and the first must
// move on to let the others in.
TEST(Ring, OfAFortInAYardFillsThroughItsGate) {
    Siege siege;
    siege.enclose({116, 116, 139, 139});
    siege.open({114, 117, 115, 119});
    siege.begin(12);
    siege.runUntil(3000);
    EXPECT_GE(siege.fired.size(), 10U);
    EXPECT_THAT(siege.faults(), IsEmpty());
}

// Between the two walls lies a strip of 5 columns, 117 to 121, from which the inner wall hides the
// fort.
TEST(Ring, WithABlindAlleyIsDeepAndFillsRoundIt) {
    Siege siege;
    siege.close({115, 112, 116, 144});
    siege.close({122, 118, 123, 138});
    siege.begin(32);
    EXPECT_TRUE(siege.group().ring.deep);
    siege.runUntil(3000);
    EXPECT_GE(siege.fired.size(), 28U);
    EXPECT_THAT(siege.faults(), IsEmpty());
}

// The straight way of the trucks leads through the fort and the 40 tanks round it, which have had
// until tick 1500 to settle.
TEST(Ring, IsGoneRoundByAColumnThatPassesBy) {
    Siege siege;
    siege.begin(40);
    siege.runUntil(1500);
    const test::Army column = siege.addArmy(siege.mover("truck", 2, 1.5f), 4, 2, {126, 50});
    siege.send(column, {128, 210});
    bool wasBent = false;
    // The predicate also does the watching: it keeps in mind whether the leader was ever bent,
    // since that is over again when the column arrives. The leader may have no member, hence the
    // check for null.
    siege.runUntil(siege.now() + 3000, [&] {
        const Member* const leader = siege.world.navigator->core.members.find(column.front());
        wasBent = wasBent || (leader && leader->bent);
        return siege.arrived(column) == std::ssize(column);
    });
    EXPECT_TRUE(wasBent);
    EXPECT_EQ(siege.arrived(column), std::ssize(column));
}

// The first have the fort in reach when they come out of the gap, and everybody else is still behind them.
TEST(Siege, AttackersMakeRoomForThoseWhoWaitInAGap) {
    Siege siege;
    siege.wall(107, 110, {{125, 130}});
    siege.begin(40);
    siege.runUntil(5000, [&] { return siege.fired.size() == siege.army.size(); });
    EXPECT_GE(siege.fired.size(), 36U) << siege.reasonsNow();
}

}  // namespace
}  // namespace vh::sim::nav
