/*
 * Checks how a unit's order list holds together when orders are taken out, when a route is put in
 * and when commands ask what is queued. The list mixes base orders with legs, entries whose base
 * is false and which stand before the order they lead to. The tests fill a unit or an order in
 * memory and read it back, so they need no world and no tick.
 */
#include "sim/orders/queue.h"

#include "sim/world/unit_facts.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

Order orderAt(int x, int z, bool base = true) {
    Order order;
    order.x = Fixed::fromInt(x);
    order.z = Fixed::fromInt(z);
    order.base = base;
    return order;
}

// Without its order a leg would lead the unit to nothing.
TEST(OrderQueue, LosesTheLegsOfWhatIsTakenOut) {
    Unit unit;
    const auto add = [&](std::int32_t repairs, bool base, std::int32_t waits = 0) {
        Order& order = unit.orders.emplace_back();
        order.repairTarget = repairs;
        order.base = base;
        order.waitTicks = waits;
    };
    add(0, false);
    add(0, false);
    add(7, true);
    add(0, true, 30);
    add(7, true);
    add(0, false);
    add(0, true);
    // Entries 2 and 4 go, and the two legs before entry 2 go with it. Entry 5 stays, as it leads
    // to entry 6, so the wait, that leg and the last base order are left.
    removeOrders(unit, [](const Order& order) { return order.repairTarget == 7; });
    ASSERT_EQ(unit.orders.size(), 3U);
    EXPECT_EQ(unit.orders[0].waitTicks, 30);
    EXPECT_TRUE(unit.orders[2].base);
}

TEST(OrderQueue, ARouteTakesThePlaceOfItsOrderAndOfAnOlderRoute) {
    Unit unit;
    unit.x = Fixed::fromInt(5);
    Order patrol = orderAt(100, 100);
    patrol.patrol = patrol.fight = patrol.groundMission = true;
    patrol.pathSerial = 42;
    patrol.missionA.stage = 3;
    patrol.rectGoal.emplace().x1 = 9;
    unit.orders = {orderAt(20, 20, false), patrol, orderAt(300, 300)};

    // The old leg to 20 and the patrol give way to three entries. The last one ends the route and
    // inherits the serial, the mission stage and the rectangle. Its segment starts at 60, the
    // point before it, and that of the first at the unit's own 5.
    replaceLeg(unit, {orderAt(30, 30, false), orderAt(60, 60, false), orderAt(90, 90, false)});
    ASSERT_EQ(unit.orders.size(), 4U);
    EXPECT_EQ(currentIndex(unit), 2U);
    const Order& last = unit.orders[2];
    EXPECT_EQ(last.x, Fixed::fromInt(90));
    EXPECT_EQ(last.segmentX, Fixed::fromInt(60));
    EXPECT_EQ(last.pathSerial, 42U);
    EXPECT_EQ(last.missionA.stage, 3);
    ASSERT_TRUE(last.rectGoal);
    EXPECT_EQ(last.rectGoal->x1, 9);
    const Order& first = unit.orders[0];
    EXPECT_EQ(first.segmentX, unit.x);
    EXPECT_TRUE(first.patrol && first.fight) << "it fights on the way, too";
    EXPECT_EQ(first.pathSerial, 0U);
    EXPECT_EQ(unit.orders[3].x, Fixed::fromInt(300));
}

TEST(OrderQueue, KnowsWhatCommandsMayTakeBack) {
    // Patrol goes before fight and guard before a target, while autoAttack or a missing base makes
    // the kind None.
    const auto kindOf = [](auto set) {
        Order order = orderAt(1, 1);
        set(order);
        return queuedKind(order);
    };
    EXPECT_EQ(kindOf([](Order&) {}), OrderKind::Move);
    EXPECT_EQ(kindOf([](Order& o) { o.fight = true; }), OrderKind::AttackMove);
    EXPECT_EQ(kindOf([](Order& o) { o.fight = o.patrol = true; }), OrderKind::Patrol);
    EXPECT_EQ(kindOf([](Order& o) { o.targetId = 3; }), OrderKind::Attack);
    EXPECT_EQ(kindOf([](Order& o) { o.targetId = 3, o.autoAttack = true; }), OrderKind::None);
    EXPECT_EQ(kindOf([](Order& o) { o.targetId = 3, o.guard = true; }), OrderKind::Guard);
    EXPECT_EQ(kindOf([](Order& o) { o.workTarget = 3, o.capture = true; }), OrderKind::Capture);
    EXPECT_EQ(kindOf([](Order& o) { o.base = false; }), OrderKind::None);
}

}  // namespace
}  // namespace vh::sim
