#include "sim/missions/guard.h"

#include "sim/missions/scripted.h"
#include "sim/orders/entry.h"
#include "sim/orders/wards.h"
#include "sim/planes/nav_classes.h"
#include "tests/sim/combat/arms.h"

#include <cmath>
#include <gtest/gtest.h>

namespace vh::sim {
namespace {

struct Camp : test::FlatWorld {
    Camp() : FlatWorld(2, 128) {
        UnitType& wright = type("wright");
        wright.builder = true;
        wright.workerTime = 300;
        wright.buildDistance = 60;
        wright.turnInPlaceRate = type("tank").turnInPlaceRate = 500;
        for (const char* name : {"wright", "tank"}) type(name).buildTime = 300;
        buildNavClasses(world.terrain, types);
        run(60);
        world.sight.exploredPlane.assign(world.sight.exploredPlane.size(), 0xFFFF);
        for (Player& player : world.roster.players) {
            player.economy.energy = player.economy.metal = 10000;
            player.economy.energyStorage = player.economy.metalStorage = 10000;
        }
    }

    std::int32_t put(const char* name, float x, float z, int owner = 0) {
        return add(type(name), x, z, owner).id;
    }
    Unit& unit(std::int32_t id) { return *world.unit(id); }
    float apart(std::int32_t a, std::int32_t b) {
        return std::hypot((unit(a).x - unit(b).x).toFloat(), (unit(a).z - unit(b).z).toFloat());
    }
};

TEST(Guard, RepairsItsWard) {
    Camp camp;
    const std::int32_t ward = camp.put("tank", 300, 300), guard = camp.put("wright", 700, 300);
    camp.unit(ward).health = Fixed::fromInt(100);
    orders::guard(camp.world, guard, ward, false);
    camp.run(1200);
    EXPECT_EQ(camp.unit(ward).health, Fixed::fromInt(500));
    ASSERT_TRUE(!camp.unit(guard).orders.empty() && camp.unit(guard).orders.back().guard);
}

TEST(Guard, WaitsFirstWhenAMissionSaysSo) {
    Camp camp;
    const std::int32_t ward = camp.put("tank", 300, 300), guard = camp.put("wright", 400, 300);
    camp.unit(ward).health = Fixed::fromInt(100);
    missions::orderWait(camp.world, guard, 20, true, 0);
    orders::guard(camp.world, guard, ward, true);
    camp.run(590);
    EXPECT_EQ(camp.unit(ward).health, Fixed::fromInt(100));
    camp.run(600);
    EXPECT_GT(camp.unit(ward).health, Fixed::fromInt(100));
}

TEST(Guard, FollowsItsWard) {
    Camp camp;
    const std::int32_t ward = camp.put("tank", 300, 300), guard = camp.put("tank", 700, 300);
    orders::guard(camp.world, guard, ward, false);
    orders::order(camp.world, ward, 1500, 600, false);
    camp.run(1200);
    EXPECT_GT(camp.unit(ward).x.toFloat(), 1400);
    EXPECT_LT(camp.apart(guard, ward), 140);
}

TEST(Guard, IsForUnitsOfThePlayerAlone) {
    Camp camp;
    const std::int32_t guard = camp.put("tank", 300, 300), other = camp.put("tank", 400, 300, 1);
    orders::guard(camp.world, guard, other, false);
    orders::guard(camp.world, guard, guard, false);
    EXPECT_TRUE(camp.unit(guard).orders.empty());
}

TEST(Guard, KeepsClearOfAFactoryDoor) {
    test::FlatWorld flat;
    UnitType& works = flat.type("works");
    works.maxVelocity = Fixed();
    works.builder = true;
    flat.type("tank").footprintX = flat.type("tank").footprintZ = 2;
    flat.world.roster.units.reserve(2);
    Unit& factory = flat.add(works, 500, 500);
    Unit& tank = flat.add(flat.type("tank"), 600, 560);
    factory.factory.doorDirSet = true;
    factory.factory.doorDirZ = 60;

    struct Case {
        std::int32_t x, z;
        bool inLane;
        std::int32_t movedX, movedZ;
    };
    for (const Case& c : {Case{500, 600, true, 572, 569},
                          {450, 640, true, 572, 630},
                          {500, 400, false, 500, 400},
                          {570, 600, false, 570, 600}}) {
        EXPECT_EQ(orders::guardInDoorLane(tank, factory, c.x, c.z), c.inLane) << c.x << ", " << c.z;
        Fixed x = Fixed::fromInt(c.x), z = Fixed::fromInt(c.z);
        orders::guardDoorPoint(tank, factory, x, z);
        EXPECT_EQ(x.floorInt(), c.movedX) << c.x << ", " << c.z;
        EXPECT_EQ(z.floorInt(), c.movedZ) << c.x << ", " << c.z;
    }
}

}  // namespace
}  // namespace vh::sim
