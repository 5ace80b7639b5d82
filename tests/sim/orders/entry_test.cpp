#include "sim/orders/entry.h"

#include "sim/combat/own_attacks.h"
#include "sim/commands/queue_edits.h"
#include "sim/orders/queue.h"
#include "sim/orders/stances.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>
#include <vector>

namespace vh::sim::orders {
namespace {

struct Orders : test::FlatWorld {
    Orders() { run(20); }

    UnitType& plant() {
        UnitType& plant = type("plant");
        plant.maxVelocity = Fixed();
        plant.builder = true;
        return plant;
    }
    Order& put(Unit& unit, int x) {
        Order& order = unit.orders.emplace_back();
        order.x = Fixed::fromInt(x);
        order.base = true;
        return order;
    }
};

std::vector<int> columns(const std::vector<Order>& orders) {
    std::vector<int> found;
    for (const Order& order : orders) found.push_back(orderPoint(order).x.floorInt());
    return found;
}

TEST(OrderEntry, AnAttackMoveMarksOnlyItsOwnOrders) {
    Orders orders;
    Unit& tank = orders.add(orders.type("tank"), 100, 100);
    order(orders.world, tank.id, 200, 100, false);
    attackMove(orders.world, tank.id, 300, 100, true);
    ASSERT_EQ(tank.orders.size(), 2U);
    EXPECT_FALSE(tank.orders[0].fight);
    EXPECT_TRUE(tank.orders[1].fight);
    EXPECT_EQ(tank.orders[1].leashMode, -1);
    EXPECT_EQ(tank.orders[1].postX, 300);
}

TEST(OrderEntry, TheFirstOrderLooksForItsWayAtOnceUnlessTheUnitHasJustSearched) {
    for (const auto& [last, expected] : {std::pair{-1, 0}, {10, 0}, {15, 15}}) {
        Orders orders;
        Unit& tank = orders.add(orders.type("tank"), 100, 100);
        tank.lastSearchTick = last;
        order(orders.world, tank.id, 200, 100, true);
        EXPECT_EQ(tank.lastSearchTick, expected);
        EXPECT_NE(tank.orders.front().pathSerial, 0U);
    }
}

TEST(OrderEntry, PatrolsBeginTheWayTheirKindDoes) {
    Orders orders;
    Unit& tank = orders.add(orders.type("tank"), 100, 100);
    patrol(orders.world, tank.id, 400, 100);
    EXPECT_EQ(columns(tank.orders), (std::vector{400, 100}));

    UnitType& planeType = orders.type("plane");
    planeType.canFly = true;
    Unit& plane = orders.add(planeType, 100, 300);
    patrol(orders.world, plane.id, 400, 300);
    ASSERT_EQ(columns(plane.orders), (std::vector{400, 100}));
    EXPECT_EQ(plane.orders[0].missionFlags ^ plane.orders[1].missionFlags, 0x4000U);
    queuePatrol(orders.world, plane.id, 500, 300);
    EXPECT_FALSE(plane.orders[2].queuedPatrolPoint);

    // The units of a factory turn round outside: 8 x 1 + 16 from its middle.
    Unit& plant = orders.add(orders.plant(), 100, 500);
    patrol(orders.world, plant.id, 400, 500);
    EXPECT_TRUE(plant.orders.empty());
    EXPECT_EQ(columns(plant.standing.rallyOrders), (std::vector{400, 124}));
}

TEST(OrderEntry, AFactoryRemembersTheLatestRallyOrders) {
    Orders orders;
    Unit& plant = orders.add(orders.plant(), 100, 100);
    for (int i = 0; i < 33; ++i) order(orders.world, plant.id, static_cast<float>(200 + i), 100, true);
    EXPECT_EQ(plant.standing.rallyOrders.size(), mostRallyOrders);
    EXPECT_EQ(columns(plant.standing.rallyOrders).front(), 201);
    commands::insertOrderFront(orders.world, plant.id, true,
                               [&] { order(orders.world, plant.id, 50, 100, true); });
    EXPECT_EQ(plant.standing.rallyOrders.size(), mostRallyOrders);
    EXPECT_EQ(columns(plant.standing.rallyOrders).front(), 50);
    EXPECT_EQ(columns(plant.standing.rallyOrders).back(), 231);
}

TEST(OrderEntry, WhatComesBehindAnInsertedOrderBeginsAnew) {
    Orders orders;
    Unit& tank = orders.add(orders.type("tank"), 100, 100);
    Order& attack = orders.put(tank, 0);
    attack.autoAttack = attack.zoneAttack = true;
    attack.targetId = 77;
    tank.orders.push_back(combat::wayBack(orders.world, tank, {150, 100}));
    Order& move = orders.put(tank, 312);
    move.groundMission = move.goalSnapped = move.reached = move.halted = true;
    move.snappedGoalX = Fixed::fromInt(300);
    move.missionA.stage = 2;
    move.pathSerial = 99;
    commands::insertOrderFront(orders.world, tank.id, false,
                               [&] { order(orders.world, tank.id, 500, 100, true); });

    EXPECT_EQ(columns(tank.orders).front(), 500);
    ASSERT_EQ(tank.orders.size(), 2U);
    const Order& resumed = tank.orders[1];
    EXPECT_EQ(resumed.x, Fixed::fromInt(300)) << "where the player sent it";
    EXPECT_FALSE(resumed.reached || resumed.halted || resumed.goalSnapped);
    EXPECT_EQ(resumed.missionA.stage, 0);
    EXPECT_NE(resumed.pathSerial, 99U);
}

TEST(OrderEntry, TakesBackWhatLiesWithinACellOfThePoint) {
    Orders orders;
    UnitType& house = orders.type("house");
    house.footprintX = house.footprintZ = 3;
    struct Case {
        const char* what;
        OrderKind kind;
        Fixed x;
        bool found;
    };
    const Case cases[] = {
        {"a cell away", OrderKind::Move, Fixed::fromInt(316), true},
        {"and a hair", OrderKind::Move, Fixed::fromRaw((316 << 16) + 1), false},
        {"another kind", OrderKind::Patrol, Fixed::fromInt(300), false},
        // Sites lie on whole cells: 500.5 means 504, 530 is 536.
        {"a site", OrderKind::Build, Fixed::fromFloat(500.5F), true},
        {"the site beside it", OrderKind::Build, Fixed::fromInt(530), false},
    };
    for (const Case& c : cases) {
        Unit& tank = orders.add(orders.type("tank"), 100, 100);
        orders.put(tank, 300);
        Order& build = orders.put(tank, 504);
        build.buildType = &house;
        build.siteX = Fixed::fromInt(504);
        build.siteZ = Fixed::fromInt(8);
        const commands::QueuedMatch match{
            .kind = c.kind, .x = c.x, .z = {}, .buildType = c.kind == OrderKind::Build ? &house : nullptr};
        EXPECT_EQ(commands::removeQueuedMatch(orders.world, tank.id, false, match), c.found) << c.what;
        EXPECT_EQ(tank.orders.size(), c.found ? 1U : 2U) << c.what;
    }
}

TEST(Stances, FollowTheTypeAndThePlayer) {
    Orders orders;
    UnitType& type = orders.type("tank");
    type.hasStandingOrders = true;
    EXPECT_EQ(orders.add(type, 100, 100).standing.stance, 0);
    type.standingMoveOrder = 0;
    EXPECT_EQ(orders.add(type, 200, 100).standing.stance, 1);
    type.standingFireOrder = 0;
    EXPECT_EQ(orders.add(type, 300, 100).standing.stance, 2);
    orders.world.roster.players[0].defensive = true;
    EXPECT_EQ(orders.add(type, 400, 100).standing.stance, 1);
}

TEST(Stances, EndAttacksThatTheyNoLongerAllow) {
    Orders orders;
    UnitType& type = orders.type("tank");
    type.hasStandingOrders = true;
    type.orderMask = 3;
    Unit& tank = orders.add(type, 100, 100);
    const auto attacks = [&](auto change) {
        tank.orders.clear();
        orders.put(tank, 0).autoAttack = true;
        change();
        return !tank.orders.empty();
    };
    const std::int32_t id = tank.id;
    EXPECT_TRUE(attacks([&] { setStandingOrder(orders.world, id, true, 2); }));
    EXPECT_TRUE(attacks([&] { setStandingOrder(orders.world, id, false, 0); }));
    EXPECT_FALSE(attacks([&] { setStandingOrder(orders.world, id, true, 1); }));
    EXPECT_FALSE(attacks([&] { setStance(orders.world, id, 2); }));
    EXPECT_TRUE(attacks([&] { setStance(orders.world, id, -1); })) << "nonsense changes nothing";
    EXPECT_EQ(tank.standing.stance, 2);
}

// HOLD FIRE as a stance keeps nobody in the way of others. What the panel shows as HOLD POSITION does.
TEST(Stances, AMoveOrderThatThePlayerSeesHoldsThePosition) {
    struct Case {
        const char* what;
        bool fire;
        std::int32_t value;
        bool holds;
    };
    for (const Case& c : {Case{"still holds its fire", true, fire_order::holds, false},
                          {"fires again", true, fire_order::atWill, true},
                          {"holds its position", false, move_order::holds, true},
                          {"manoeuvres", false, move_order::manoeuvres, false}}) {
        Orders orders;
        UnitType& type = orders.type("tank");
        type.hasStandingOrders = true;
        type.orderMask = 3;
        const Unit& tank = orders.add(type, 100, 100);
        setStance(orders.world, tank.id, stance::holdsFire);
        EXPECT_FALSE(holdsPosition(tank));
        setStandingOrder(orders.world, tank.id, c.fire, c.value);
        EXPECT_EQ(holdsPosition(tank), c.holds) << c.what;
    }
}

}  // namespace
}  // namespace vh::sim::orders
