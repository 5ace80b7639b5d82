#include "sim/orders/current_order.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

TEST(Missions, WakeForTheirEventsAndTimersOnly) {
    Unit unit;
    RetailMissionState mission;
    EXPECT_TRUE(takeEvents(unit, mission, 5).runs) << "a mission that waits for nothing goes on at once";

    mission.waitMask = mission_event::arrived | mission_event::timer;
    mission.wakeTick = 9;
    unit.pendingEvents = mission_event::pathFailed;
    EXPECT_FALSE(takeEvents(unit, mission, 8).runs);
    EXPECT_EQ(takeEvents(unit, mission, 9).events, mission_event::timer);

    mission.waitMask = mission_event::arrived;
    unit.pendingEvents |= mission_event::arrived;
    EXPECT_EQ(takeEvents(unit, mission, 10).events, mission_event::arrived);
    EXPECT_EQ(unit.pendingEvents, mission_event::pathFailed) << "what nobody waited for stays";
}

TEST(Missions, GoalsLieWhereTheFootprintCoversWholeCells) {
    test::FlatWorld flat;
    for (const auto& [size, expected] : {std::pair{2, 96}, {3, 104}, {1, 104}}) {
        UnitType& type = flat.type("tank" + std::to_string(size));
        type.footprintX = type.footprintZ = size;
        Unit& unit = flat.add(type, 300, 300);
        Order order;
        order.x = order.z = Fixed::fromFloat(100.5f);
        for (int again = 0; again < 2; ++again) {
            resetGroundSegment(unit, order);
            EXPECT_EQ(order.x, Fixed::fromInt(expected)) << size;
            EXPECT_EQ(order.snappedGoalX, Fixed::fromFloat(100.5f));
        }
    }
}

TEST(Missions, AcceptWhatIsNearEnough) {
    test::FlatWorld flat;
    Unit& unit = flat.add(flat.type("tank"), 104, 104);  // cell 6, 6
    Order order;
    order.x = order.z = Fixed::fromInt(120);  // one cell on
    EXPECT_FALSE(groundMissionAccepts(unit, order));
    order.arrivalRadius = 12;
    EXPECT_FALSE(groundMissionAccepts(unit, order)) << "diagonally it is more than one cell";
    order.z = Fixed::fromInt(104);
    EXPECT_TRUE(groundMissionAccepts(unit, order));

    RetailRingGoal& ring = order.ringGoal.emplace();
    ring = {.centreX = 9, .centreZ = 6, .innerRadius = 48, .outerRadius = 80, .outerCellsSq = 25};
    EXPECT_TRUE(groundMissionAccepts(unit, order));
    ring.innerRadius = 64;
    EXPECT_FALSE(groundMissionAccepts(unit, order)) << "too close to the middle";
}

}  // namespace
}  // namespace vh::sim
