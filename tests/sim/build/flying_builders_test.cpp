#include "sim/build/repair.h"
#include "sim/core/cells.h"
#include "sim/orders/entry.h"
#include "tests/sim/build/building_site.h"

#include <gtest/gtest.h>

namespace vh::sim::build {
namespace {

struct Airfield : test::BuildingSite {
    Airfield() {
        UnitType& crane = type("crane");
        const std::uint16_t index = crane.index;
        crane = type("truck");
        crane.name = "crane";
        crane.index = index;
        crane.canFly = true;
        crane.maxVelocity = Fixed::fromInt(5);
        crane.cruiseAlt = 60;
        crane.buildDistance = 100;
        id = add(crane, 200, 200).id;
    }
    const Unit& crane() const { return *world.unit(id); }
    std::int64_t away(float x, float z) const {
        return distanceSq(crane().x, crane().z, Fixed::fromFloat(x), Fixed::fromFloat(z));
    }
    std::int32_t id;
};

TEST(FlyingBuilders, BuildAndHelpFromTheAir) {
    for (const bool helps : {false, true}) {
        Airfield field;
        field.type("house").buildTime = 1000;
        const std::int32_t truck = field.add(field.type("truck"), 520, 600).id;
        field.build(helps ? truck : field.id, 600, 600);
        field.ticksUntil([&] { return field.houseAt(600, 600) != 0; });
        const std::int32_t house = field.houseAt(600, 600);
        ASSERT_NE(house, 0);
        if (helps) {
            assist(field.world, field.id, house, false);
            orders::order(field.world, field.id, 200, 200, true);
        }
        field.ticksUntil([&] { return field.crane().work.workedThisTick; }, 300);
        EXPECT_TRUE(field.crane().work.workedThisTick);
        EXPECT_LE(field.away(600, 600), 130 * 130);
        field.ticksUntil([&] { return !field.world.unit(house)->underConstruction; });
        EXPECT_EQ(field.crane().flightState, 2);
        if (!helps) continue;
        field.ticksUntil([&] { return field.crane().orders.empty(); }, 300);
        EXPECT_LT(field.away(200, 200), 50 * 50) << "its next order is lost";
    }
}

TEST(FlyingBuilders, RepairOnlyWhatIsRightBelowThem) {
    Airfield field;
    const std::int32_t tank = field.add(field.type("tank"), 600, 600).id;
    for (int time = 0; time < 2; ++time) {
        field.world.unit(tank)->health = Fixed::fromInt(400);
        repair(field.world, field.id, tank, false);
        field.ticksUntil([&] { return field.world.unit(tank)->health > Fixed::fromInt(400); }, 500);
        EXPECT_LE(field.away(600, 600), 10 * 10);
        EXPECT_LT(field.ticksUntil([&] { return field.world.unit(tank)->health == Fixed::fromInt(500); }),
                  110);
        orders::order(field.world, field.id, 200, 200, false);
        field.run(200);
    }
}

}  // namespace
}  // namespace vh::sim::build
