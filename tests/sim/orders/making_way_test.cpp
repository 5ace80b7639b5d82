#include "sim/orders/making_way.h"

#include "sim/missions/scripted.h"
#include "sim/orders/chase.h"
#include "sim/orders/entry.h"
#include "sim/orders/stances.h"
#include "sim/orders/wards.h"
#include "sim/planes/blocking.h"
#include "sim/planes/bodies.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "tests/support/flat_world.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <utility>
#include <vector>

namespace vh::sim {
namespace {

// Open ground that everybody knows, cut in two by a wall with a gap.
struct Gate : test::FlatWorld {
    static constexpr std::int32_t wall = 32;  // Its first column.

    explicit Gate(std::int32_t gap, std::int32_t length = 2) : east((wall + length) * cellSize) {
        for (const auto& [name, size] : {std::pair{"tank", 2}, {"gun", 3}})
            type(name).footprintX = type(name).footprintZ = size, type(name).hasStandingOrders = true;
        buildNavClasses(world.terrain, types);
        blockCells(world, {wall, 0, length, 30}, true);
        blockCells(world, {wall, 30 + gap, length, 64}, true);
        run(60);
        world.sight.exploredPlane.assign(world.sight.exploredPlane.size(), 0xFFFF);
    }

    std::vector<std::int32_t> crowd(float x, float z, int number, bool mixed = false, int owner = 0) {
        std::vector<std::int32_t> ids;
        for (int i = 0; i < number; ++i)
            ids.push_back(add(type(mixed && i % 4 == 0 ? "gun" : "tank"), x + 48 * static_cast<float>(i % 4),
                              z + 48 * static_cast<float>(i / 4), owner)
                              .id);
        return ids;
    }
    void send(const std::vector<std::int32_t>& ids, float x, float z) {
        for (std::size_t i = 0; i < ids.size(); ++i)
            orders::order(world, ids[i], x + 48 * static_cast<float>(i % 4),
                          z + 48 * static_cast<float>(i / 4), false);
    }
    bool isIdle(std::int32_t id) { return world.unit(id)->orders.empty(); }
    int idleIn(const std::vector<std::int32_t>& ids, bool inTheEast) {
        return static_cast<int>(std::ranges::count_if(ids, [&](std::int32_t id) {
            return isIdle(id) && (world.unit(id)->x > Fixed::fromInt(east)) == inTheEast;
        }));
    }

    std::int32_t east;  // Map units.
};

TEST(MakingWay, ACrowdGetsThroughANarrowGap) {
    for (const std::int32_t gap : {3, 4, 6}) {
        Gate gate(gap);
        const auto crowd = gate.crowd(100, 200, 32, true);
        gate.send(crowd, 700, 300);
        gate.run(120 * 30);
        EXPECT_EQ(gate.idleIn(crowd, true), 32) << "a gap of " << gap;
    }
}

// Both fill the corridor, so that nobody has free ground to drive to.
TEST(MakingWay, ColumnsThatMeetInACorridorPassEachOther) {
    for (const std::int32_t gap : {2, 4, 8})
        for (const bool allies : {false, true}) {
            SCOPED_TRACE(testing::Message() << "a gap of " << gap << (allies ? ", allies" : ", one army"));
            Gate gate(gap, 12);
            gate.world.roster.players[1].team = gate.world.roster.players[0].team;
            const int each = gap == 8 ? 40 : 12;
            const auto there = gate.crowd(100, 350, each), back = gate.crowd(800, 350, each, false, allies);
            gate.send(there, 800, 350);
            gate.send(back, 100, 350);
            gate.run(180 * 30);
            EXPECT_EQ(gate.idleIn(there, true), each);
            EXPECT_EQ(gate.idleIn(back, false), each);
        }
}

// Uphill and in water tanks need seconds for a cell, and still get on.
TEST(MakingWay, SlowUnitsInAColumnDriveAndDoNotChangePlaces) {
    Gate gate(2, 12);
    gate.type("tank").maxVelocity = Fixed::fromFloat(0.25f);
    std::vector<std::int32_t> column;
    for (int i = 0; i < 8; ++i)
        column.push_back(gate.add(gate.type("tank"), 496 - 32 * static_cast<float>(i), 496).id);
    for (const std::int32_t id : column) orders::order(gate.world, id, 800, 496, false);
    int jumps = 0;
    for (int tick = 0; tick < 40 * 30; ++tick) {
        gate.run(1);
        for (const std::int32_t id : column)
            jumps += gate.world.unit(id)->motion.jumpedTick == gate.world.clock.tick;
    }
    EXPECT_EQ(jumps, 0);
    EXPECT_GT(gate.world.unit(column.front())->x, Fixed::fromInt(700));
}

// Friends may push a unit to any place on its way, also to where it would turn next.
TEST(MakingWay, WhoIsPushedOntoACornerFurtherOnDrivesOn) {
    Gate gate(4);
    const std::int32_t id = gate.add(gate.type("tank"), 900, 900).id;
    Unit& pushed = *gate.world.unit(id);
    orders::order(gate.world, id, 100, 900, false);
    for (int tick = 0; tick < 300 && pushed.orders.size() < 3; ++tick) gate.run(1);
    ASSERT_GE(pushed.orders.size(), 3U);
    groundUnstamp(gate.world, pushed);
    pushed.x = pushed.orders[1].x - Fixed::fromRaw(1);  // Just past it.
    pushed.z = pushed.orders[1].z - Fixed::fromRaw(1);
    pushed.speed = Fixed();
    groundStamp(gate.world, pushed);
    gate.run(60 * 30);
    EXPECT_TRUE(gate.isIdle(id));
    EXPECT_LT(pushed.x, Fixed::fromInt(gate.east));
}

TEST(MakingWay, FriendsStepAsideUnlessTheyStandThereOnPurpose) {
    struct Case {
        const char* what;
        std::int32_t stance;
        bool guards, stays;
    };
    for (const Case& c : {Case{"idle", stance::aggressive, false, false},
                          {"holds its fire", stance::holdsFire, false, false},
                          {"holds its position", stance::holdsPost, false, true},
                          {"guards", stance::aggressive, true, true}}) {
        SCOPED_TRACE(c.what);
        Gate gate(2);
        const std::int32_t inTheGap = gate.add(gate.type("tank"), 528, 496).id,
                           ward = gate.add(gate.type("tank"), 608, 576).id,
                           other = gate.add(gate.type("tank"), 300, 496).id;
        orders::setStance(gate.world, inTheGap, c.stance);
        if (c.guards) orders::guard(gate.world, inTheGap, ward, false);
        gate.run(60);
        const CellRect before = footprintOf(*gate.world.unit(inTheGap));
        orders::order(gate.world, other, 800, 496, false);
        gate.run(40 * 30);
        EXPECT_GT(gate.world.unit(other)->x, Fixed::fromInt(gate.east));
        EXPECT_EQ(footprintOf(*gate.world.unit(inTheGap)) == before, c.stays);
    }
}

TEST(MakingWay, APatrolOfTheSameMissionPushesNobodyOffHisPost) {
    test::FlatWorld flat;
    UnitType& tank = flat.type("tank");
    tank.footprintX = tank.footprintZ = 2;
    buildNavClasses(flat.world.terrain, flat.types);
    blockCells(flat.world, {32, 0, 2, 30}, true);
    blockCells(flat.world, {32, 32, 2, 64}, true);
    const std::int32_t guard = flat.add(tank, 480, 496).id, patrol = flat.add(tank, 200, 496).id;
    flat.world.unit(guard)->standing.moveOrder = move_order::holds;
    orders::order(flat.world, guard, 528, 496, false);
    orders::patrol(flat.world, patrol, 800, 496);
    flat.run(10 * 30);
    const CellRect post = footprintOf(*flat.world.unit(guard));
    flat.run(120 * 30);
    EXPECT_TRUE(footprintOf(*flat.world.unit(guard)) == post);
}

// The first to arrive stand right behind the gap. Told to hold their position, they would shut the others
// out.
TEST(MakingWay, ThoseWhoHoldTheirPositionMakeRoomForWhoWasSentWithThem) {
    Gate gate(2);
    const std::vector<std::int32_t> crowd = gate.crowd(40, 200, 64);
    for (const std::int32_t id : crowd) gate.world.unit(id)->standing.moveOrder = move_order::holds;
    for (int i = 0; i < 64; ++i)
        orders::order(gate.world, crowd[static_cast<std::size_t>(i)], 560 + 32 * static_cast<float>(i % 4),
                      256 + 32 * static_cast<float>(i / 4), false);
    gate.run(240 * 30);
    EXPECT_GE(gate.idleIn(crowd, true), 58);
}

TEST(MakingWay, WhoHasStoodAmongFriendsForLongStillLeaves) {
    for (const bool hadOrders : {false, true}) {
        SCOPED_TRACE(hadOrders ? "at an order before this one" : "parked");
        Gate gate(4);
        std::vector<std::int32_t> parked;
        for (int i = 0; i < 49; ++i)
            parked.push_back(gate.add(gate.type("tank"), 192 + 32 * static_cast<float>(i % 7),
                                      192 + 32 * static_cast<float>(i / 7))
                                 .id);
        if (hadOrders) missions::orderWait(gate.world, parked[24], 60, false, 0);
        else gate.run(60 * 30);
        orders::order(gate.world, parked[24], 288, 800, true);
        gate.run(120 * 30);
        EXPECT_GT(gate.world.unit(parked[24])->z, Fixed::fromInt(750));
    }
}

// The last of an army may stand for minutes before a narrow place, and shall fight all the same.
TEST(MakingWay, AnAttackerLosesPatienceWithHisQueueAndNotBefore) {
    test::FlatWorld flat;
    World& world = flat.world;
    UnitType& tank = flat.type("tank");
    tank.footprintX = tank.footprintZ = 2;
    flat.type("house").maxVelocity = Fixed();
    const std::int32_t last = flat.add(tank, 96, 96).id, ahead = flat.add(tank, 96, 128).id,
                       target = flat.add(flat.type("house"), 96, 800, 1).id;
    Unit &waits = *world.unit(last), &first = *world.unit(ahead);
    first.orders.emplace_back().base = true;
    beginChase(waits);
    const auto turnsAfter = [&](int ticks, bool getsOn) {
        std::int32_t turns = 0;
        for (; ticks > 0; --ticks) {
            if (++world.clock.tick % 50 == 0 && getsOn) first.motion.bodyMovedTick = world.clock.tick;
            staysInLine(world, waits);
            turns = turnsInVain(world, waits, *world.unit(target));
        }
        return turns;
    };
    EXPECT_LT(turnsAfter(2000, true), 60);
    EXPECT_GT(turnsAfter(2000, false), 1900);
}

// Nobody pushes an enemy about. The unit goes as near as he lets it, and then obeys the next order.
TEST(MakingWay, AnEnemyInTheGateStopsAUnitButNotItsNextOrder) {
    Gate gate(2);
    gate.add(gate.type("tank"), 528, 496, 1);
    const std::int32_t id = gate.add(gate.type("tank"), 300, 496).id;
    gate.run(60);
    orders::order(gate.world, id, 800, 496, false);
    orders::order(gate.world, id, 200, 200, true);
    Fixed farthest;
    for (int tick = 0; tick < 90 * 30; ++tick) {
        gate.run(1);
        farthest = std::max(farthest, gate.world.unit(id)->x);
    }
    EXPECT_GT(farthest, Fixed::fromInt(440));
    EXPECT_TRUE(gate.isIdle(id));
    EXPECT_LT(gate.world.unit(id)->x, Fixed::fromInt(250));
}

// A friend who drives past again and again looks like a queue that gets on.
TEST(MakingWay, TrafficBesideAClosedCorridorDoesNotKeepAUnitFromItsNextOrder) {
    Gate gate(2, 12);
    for (float x = 528; x < 704; x += 32)
        gate.world.unit(gate.add(gate.type("tank"), x, 496).id)->standing.moveOrder = move_order::holds;
    const std::vector<std::int32_t> column = gate.crowd(300, 496, 3);
    const std::int32_t patrol = gate.add(gate.type("tank"), 300, 700).id;
    gate.run(60);
    for (const std::int32_t id : column) {
        orders::order(gate.world, id, 900, 496, false);
        orders::order(gate.world, id, 200, 200, true);
    }
    orders::patrol(gate.world, patrol, 470, 496);
    gate.run(300 * 30);
    EXPECT_EQ(gate.idleIn(column, false), 3);
}

// An attack leads to the target's own ground, which no search may enter: that says nothing about the way
// there.
TEST(MakingWay, AnAttackLeadsRoundAnEnemyWhoStandsInTheWay) {
    Gate gate(24);
    for (const float z : {448.0f, 480.0f, 512.0f, 544.0f}) gate.add(gate.type("tank"), 528, z, 1);
    const std::int32_t target = gate.add(gate.type("gun"), 800, 496, 1).id,
                       id = gate.add(gate.type("tank"), 300, 496).id;
    gate.run(60);
    orders::order(gate.world, id, gate.world.unit(target)->x.toFloat(), 496, false);
    gate.run(40 * 30);
    EXPECT_GT(gate.world.unit(id)->x, Fixed::fromInt(700));
}

// The other gap is far away. A search finds it as soon as those in the near one stand still for a moment.
TEST(MakingWay, ACrowdGoesRoundByAnotherGapOnlyWhenNobodyInTheNearOneMakesWay) {
    enum { DriveThrough, Guard, Hold };
    for (const auto friends : {DriveThrough, Guard, Hold}) {
        const bool held = friends == Hold;
        SCOPED_TRACE(held               ? "friends hold the near one"
                     : friends == Guard ? "guards stand in the near one"
                                        : "friends drive through the near one");
        Gate gate(2, 12);
        blockCells(gate.world, {Gate::wall, 0, 12, 4}, false);
        const std::int32_t ward = gate.add(gate.type("tank"), 800, 600).id;
        for (float x = 528; friends != DriveThrough && x < 704; x += 32) {
            const std::int32_t id = gate.add(gate.type("tank"), x, 496).id;
            if (held) gate.world.unit(id)->standing.moveOrder = move_order::holds;
            else orders::guard(gate.world, id, ward, false);
        }
        const std::vector<std::int32_t> crowd = gate.crowd(100, 550, friends == DriveThrough ? 32 : 4);
        gate.run(60);
        gate.send(crowd, 800, 550);
        Fixed nearestToTheOther = Fixed::fromInt(1000);
        for (int tick = 0; tick < 120 * 30; ++tick) {
            gate.run(1);
            for (const std::int32_t id : crowd)
                nearestToTheOther = std::min(nearestToTheOther, gate.world.unit(id)->z);
        }
        EXPECT_EQ(gate.idleIn(crowd, true), crowd.size());
        EXPECT_EQ(nearestToTheOther < Fixed::fromInt(100), held);
    }
}

// Level ground that its player knows, so that a search sees the way round whoever is parked there.
struct OpenField : test::FlatWorld {
    UnitType& tank = type("tank");

    OpenField() : FlatWorld(2, 128) {
        tank.footprintX = tank.footprintZ = 2;
        tank.hasStandingOrders = true;
        buildNavClasses(world.terrain, types);
        run(60);
        world.sight.exploredPlane.assign(world.sight.exploredPlane.size(), 0xFFFF);
    }
};

// In the open there is always a way round them. Who holds his position never makes room, so waiting for him
// is in vain, however long his line is.
TEST(MakingWay, AParkedArmyIsPassedRoundIt) {
    for (const bool isHeldLine : {false, true}) {
        SCOPED_TRACE(isHeldLine ? "a line that holds its position" : "an idle block");
        OpenField flat;
        const int columns = isHeldLine ? 3 : 12, rows = isHeldLine ? 36 : 12;
        std::vector<std::int32_t> parked, column;
        for (int i = 0; i < columns * rows; ++i) {
            const float x = 1000 + 40 * static_cast<float>(i % columns),
                        z = 1000 + 40 * static_cast<float>(i / columns - rows / 2);
            parked.push_back(flat.add(flat.tank, x, z).id);
            if (isHeldLine) flat.world.unit(parked.back())->standing.moveOrder = move_order::holds;
        }
        for (int i = 0; i < 12; ++i)
            column.push_back(flat.add(flat.tank, 880 - 48 * static_cast<float>(i / 4),
                                      930 + 48 * static_cast<float>(i % 4))
                                 .id);
        flat.run(60);
        const std::uint32_t since = flat.world.clock.tick;
        for (std::size_t i = 0; i < column.size(); ++i)
            orders::order(flat.world, column[i], 1600 + 48 * static_cast<float>(i / 4),
                          930 + 48 * static_cast<float>(i % 4), false);
        flat.run(65 * 30);
        EXPECT_TRUE(std::ranges::all_of(column, [&](std::int32_t id) {
            const Unit& unit = *flat.world.unit(id);
            return unit.orders.empty() && unit.x > Fixed::fromInt(1550);
        }));
        EXPECT_TRUE(std::ranges::none_of(
            parked, [&](std::int32_t id) { return flat.world.unit(id)->motion.bodyMovedTick > since; }));
    }
}

// Those who join a parked army do not want to get past it, so nobody has to drive round it to its far side.
// The last few do when it makes no room at all.
TEST(MakingWay, ReinforcementsStopAtTheNearSideOfTheArmyThatTheyJoin) {
    for (const bool holds : {false, true}) {
        SCOPED_TRACE(holds ? "it holds its position" : "it is idle");
        OpenField flat;
        const auto square = [&](float x, float z, int side) {
            std::vector<std::int32_t> ids;
            for (int i = 0; i < side * side; ++i)
                ids.push_back(flat.add(flat.tank, x + 36 * static_cast<float>(i % side),
                                       z + 36 * static_cast<float>(i / side))
                                  .id);
            return ids;
        };
        for (const std::int32_t id : square(802, 802, 12))
            if (holds) flat.world.unit(id)->standing.moveOrder = move_order::holds;
        const std::vector<std::int32_t> others = square(300, 900, 6);
        flat.run(60);
        for (std::size_t i = 0; i < others.size(); ++i)
            orders::order(flat.world, others[i], 910 + 36 * static_cast<float>(i % 6),
                          910 + 36 * static_cast<float>(i / 6), false);
        flat.run(60 * 30);
        const auto isBehind = [&](std::int32_t id) { return flat.world.unit(id)->x > Fixed::fromInt(1000); };
        EXPECT_TRUE(std::ranges::all_of(
            others, [&](std::int32_t id) { return flat.world.unit(id)->orders.empty(); }));
        EXPECT_LE(std::ranges::count_if(others, isBehind), holds ? 8 : 0);
    }
}

// Twenty guards close a ring round their ward, and where the rings touch, nobody moves.
TEST(MakingWay, WardsGetOutOfTheRingsOfTheirGuards) {
    Gate gate(6);
    std::vector<std::int32_t> all, wards;
    for (int i = 0; i < 110; ++i)
        all.push_back(gate.add(gate.type("tank"), 40 + 40 * static_cast<float>(i % 11),
                               300 + 40 * static_cast<float>(i / 11))
                          .id);
    for (const std::size_t middle : {47U, 49U, 58U, 60U, 62U}) wards.push_back(all[middle]);
    for (std::size_t i = 0; i < all.size(); ++i)
        if (std::ranges::find(wards, all[i]) == wards.end())
            orders::guard(gate.world, all[i], wards[i % wards.size()], false);
    gate.run(5 * 30);
    gate.send(wards, 700, 500);
    gate.run(90 * 30);
    EXPECT_EQ(gate.idleIn(wards, true), 5);
}

// Bodies of four cells find room for each other only further away.
TEST(MakingWay, LargeWardsGetOutOfTheRingsOfTheirGuardsToo) {
    Gate gate(14);
    gate.type("hulk").footprintX = gate.type("hulk").footprintZ = 4;
    buildNavClasses(gate.world.terrain, gate.types);
    std::vector<std::int32_t> wards, guards;
    for (int i = 0; i < 48; ++i) {
        const bool isWard = i == 14 || i == 20 || i == 27 || i == 33;
        (isWard ? wards : guards)
            .push_back(gate.add(gate.type("hulk"), 40 + 80 * static_cast<float>(i % 6),
                                60 + 80 * static_cast<float>(i / 6))
                           .id);
    }
    for (std::size_t i = 0; i < guards.size(); ++i)
        orders::guard(gate.world, guards[i], wards[i % wards.size()], false);
    gate.run(5 * 30);
    for (std::size_t i = 0; i < wards.size(); ++i)
        orders::order(gate.world, wards[i], 750 + 80 * static_cast<float>(i % 2),
                      500 + 80 * static_cast<float>(i / 2), false);
    gate.run(90 * 30);
    EXPECT_EQ(gate.idleIn(wards, true), 4);
}

// Not all find room beside him. Whoever stands further off must not change places with the others for ever.
TEST(MakingWay, GuardsAboutAWardWhoRestsComeToRest) {
    Gate gate(6);
    const std::int32_t ward = gate.add(gate.type("tank"), 300, 600).id;
    const std::vector<std::int32_t> guards = gate.crowd(60, 200, 20, true);
    for (const std::int32_t id : guards) orders::guard(gate.world, id, ward, false);
    gate.run(50 * 30);
    const std::uint32_t since = gate.world.clock.tick;
    gate.run(10 * 30);
    EXPECT_TRUE(std::ranges::none_of(
        guards, [&](std::int32_t id) { return gate.world.unit(id)->motion.jumpedTick > since; }));
}

}  // namespace
}  // namespace vh::sim
