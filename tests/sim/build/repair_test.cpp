#include "sim/build/repair.h"

#include "sim/orders/entry.h"
#include "sim/planes/blocking.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "tests/sim/build/building_site.h"

#include <gtest/gtest.h>

namespace vh::sim::build {
namespace {

struct Workshop : test::BuildingSite {
    std::int32_t truck = add(type("truck"), 200, 200).id;

    std::int32_t damagedTank(float x, float z, int owner = 0) {
        Unit& tank = add(type("tank"), x, z, owner);
        tank.health = Fixed::fromInt(450);
        return tank.id;
    }
    bool isWhole(std::int32_t id) const { return world.unit(id)->health == Fixed::fromInt(500); }
};

TEST(Repair, GivesAPointATickOnceTheBuilderIsThere) {
    Workshop shop;
    const std::int32_t tank = shop.damagedTank(400, 200);
    repair(shop.world, shop.truck, tank, false);
    orders::order(shop.world, shop.truck, 100, 100, true);
    shop.ticksUntil([&] { return shop.world.unit(tank)->health > Fixed::fromInt(450); });
    EXPECT_EQ(shop.ticksUntil([&] { return shop.isWhole(tank); }), 49);
    EXPECT_EQ(currentOrder(*shop.world.unit(shop.truck))->repairTarget, 0) << "it has gone on";
}

TEST(Repair, FindsALandedPlaneWhereItStands) {
    Workshop shop;
    shop.world.rules.pathfindingMode = PathfindingMode::Rirozo;
    UnitType& type = shop.type("plane");
    type.canFly = true;
    type.cruiseAlt = 100;
    type.maxVelocity = Fixed::fromInt(5);
    type.turnRate = 900;
    type.footprintX = type.footprintZ = 2;
    Unit& plane = shop.add(type, 600, 200);
    plane.health = Fixed::fromInt(450);
    const std::int32_t id = plane.id;
    shop.run(60);
    repair(shop.world, shop.truck, id, false);
    shop.ticksUntil([&] { return shop.isWhole(id); });
    EXPECT_TRUE(shop.isWhole(id));
    EXPECT_EQ(shop.world.unit(id)->flight.takeoffCount, 0U);
}

TEST(Repair, IsRefusedToWhoNeedsNoneOrIsNoFriend) {
    Workshop shop;
    const std::int32_t whole = shop.add(shop.type("tank"), 400, 200).id,
                       enemy = shop.damagedTank(400, 300, 1);
    shop.world.unit(shop.truck)->health = Fixed::fromInt(1);
    for (const std::int32_t target : {whole, enemy, shop.truck, 12345}) {
        repair(shop.world, shop.truck, target, false);
        EXPECT_TRUE(shop.world.unit(shop.truck)->orders.empty()) << target;
    }
}

TEST(Repair, GivesUpWhoCannotBeReached) {
    Workshop shop;
    blockCells(shop.world, {20, 0, 1, 64}, true);
    const std::int32_t tank = shop.damagedTank(600, 200);
    repair(shop.world, shop.truck, tank, false);
    EXPECT_LT(shop.ticksUntil([&] { return shop.world.unit(shop.truck)->orders.empty(); }), 1500);
    EXPECT_FALSE(shop.isWhole(tank));
    EXPECT_EQ(shop.world.unit(shop.truck)->work.repairTarget, 0);
}

}  // namespace
}  // namespace vh::sim::build
