/*
 * Gives attack orders, attack moves and fire on points of the ground, and checks whom a unit fires
 * at, when, and what is left in its queue. The first tests set up their own units in a flat world
 * and order them about. The Suppress tests share Battery, a single gun whose script reports it as
 * aimed at once, and tell a shot by the unit's firedMask after a tick. The last one asks
 * suppressRule() about a bare type, without running a world.
 */
#include "sim/combat/own_attacks.h"
#include "sim/missions/scripted.h"
#include "sim/missions/suppress.h"
#include "sim/orders/entry.h"
#include "tests/sim/combat/arms.h"

#include <gtest/gtest.h>

namespace vh::sim::orders {
namespace {

using test::armed;
using test::FlatWorld;
using enum cob::Opcode;

TEST(AttackOrders, GoToTheFactoryThatHidesAFrame) {
    FlatWorld flat(2);
    UnitType& plant = flat.type("plant");
    plant.maxVelocity = Fixed();
    const std::int32_t tank = flat.add(armed(flat, "tank", 200), 100, 100).id;
    const std::int32_t factory = flat.add(plant, 300, 100, 1).id;
    const std::int32_t frame = flat.add(flat.type("truck"), 300, 100, 1, false).id;
    // Frame and factory have to name each other, as they would during building. The attack on the
    // frame then ends up with the factory as its target.
    flat.world.unit(frame)->site.yardHostId = factory;
    flat.world.unit(factory)->factory.childId = frame;
    combat::attack(flat.world, tank, frame, false);
    EXPECT_EQ(flat.world.unit(tank)->orders.front().targetId, factory);
    // No unit has the id 999. The order is queued all the same, behind the first one.
    combat::attack(flat.world, tank, 999, true);
    EXPECT_EQ(flat.world.unit(tank)->orders.size(), 2U) << "who has only just died";
    combat::attack(flat.world, factory, tank, false);
    EXPECT_TRUE(flat.world.unit(factory)->orders.empty()) << "unarmed";
}

// On its way it meets an enemy beside the road, and drives on afterwards.
TEST(AttackMove, FightsOnTheWayAndArrives) {
    FlatWorld flat(2, 96);
    UnitType& tank = armed(flat, "tank", 150);
    tank.standingMoveOrder = 1;
    tank.turnInPlaceRate = 2000;
    tank.sightDistance = 250;
    tank.maneuverLeashLength = 400;
    UnitType& truck = flat.type("truck");
    truck.maxDamage = 100;
    // The truck stands 130 beside the road. At the start it is about 420 away, beyond the sight of
    // 250, so the tank comes upon it during the drive.
    const std::int32_t id = flat.add(tank, 100, 300).id, enemy = flat.add(truck, 500, 430, 1).id;
    flat.run(61);
    attackMove(flat.world, id, 1000, 300, false);
    flat.run(1500);
    const Unit* const gone = flat.world.unit(enemy);
    // A dead unit may have left the world by now or still be in it, and either will do.
    EXPECT_TRUE(!gone || !gone->alive());
    EXPECT_NEAR(flat.world.unit(id)->x.floorInt(), 1000, 16);
    EXPECT_TRUE(flat.world.unit(id)->orders.empty());

    // A plain move passes by.
    const std::int32_t other = flat.add(truck, 600, 500, 1).id;
    // This truck is 200 from the road, again within sight, but untouched at its full 100 in the
    // end.
    order(flat.world, id, 100, 300, false);
    flat.run(1000);
    EXPECT_EQ(flat.world.unit(other)->health, Fixed::fromInt(100));
}

// A gun that is aimed at once.
struct Battery : FlatWorld {
    Battery() : FlatWorld(2, 96) {
        gun = &scripted("gun", {.scripts = {{"AimPrimary", {PushConst, 1, Return}}}});
        gun->turnInPlaceRate = 2000;
        Weapon shell;
        shell.range = 300;
        shell.reloadTicks = 30;
        shell.weaponVelocity = Fixed::fromInt(12);
        shell.flags = test::flag(WeaponFlag::Turret) | test::flag(WeaponFlag::LineOfSight);
        shell.launchKind = launch_kind::turret;
        gun->weapons = {shell};
        add(*gun, 100, 100);
        run(61);
    }
    Unit& unit() { return world.roster.units.front(); }
    int pointX() { return unit().weapons.slotPointMask != 0 ? unit().weapons.slotPoint[0].x : 0; }

    UnitType* gun = nullptr;
};

TEST(Suppress, TakesPointsInTurn) {
    Battery battery;
    for (const float x : {200.0f, 300.0f})
        missions::suppress(battery.world, battery.unit().id, x, 100, true, 0);
    std::vector<int> points;
    for (int tick = 0; tick < 200; ++tick) {
        battery.run(1);
        if (battery.unit().weapons.firedMask != 0) points.push_back(battery.pointX());
    }
    ASSERT_GE(points.size(), 5U);
    // The points are at x 200 and 300, so two shots in a row add up to 500 just when they go to
    // different points; the same one twice would give 400 or 600.
    for (std::size_t i = 1; i < points.size(); ++i) EXPECT_EQ(points[i - 1] + points[i], 500) << i;
    EXPECT_EQ(battery.unit().orders.size(), 2U);
}

TEST(Suppress, TakesItsTurnAmongTheOrdersOfAMission) {
    Battery battery;
    const std::int32_t id = battery.unit().id;
    battery.unit().selectable = false;
    // The wait of 5 is in seconds, 150 ticks, and no shot may fall before that. With an order
    // behind it, firing at the point ends after one shot and lets the queue go on.
    missions::orderWait(battery.world, id, 5, true, 0);
    missions::suppress(battery.world, id, 200, 100, true, 0);
    missions::orderMakeSelectable(battery.world, id);
    int ticks = 0;
    for (; ticks < 300 && battery.unit().weapons.firedMask == 0; ++ticks) battery.run(1);
    EXPECT_GE(ticks, 150);
    battery.run(10);
    EXPECT_TRUE(battery.unit().selectable) << "after the first shot";
}

TEST(Suppress, GoesNearerWhenItMustAndCan) {
    Battery battery;
    // The point is 800 away and the range 300, so the gun has to drive to about x 600 before it
    // can fire.
    missions::suppress(battery.world, battery.unit().id, 900, 100, false, 0);
    battery.run(600);
    EXPECT_GT(battery.unit().x.floorInt(), 500);
    EXPECT_EQ(battery.pointX(), 900);

    // Changes the type, and with it the gun already in the field. The next point is out of range,
    // so the order is dropped and the gun does not stir.
    battery.gun->mobile = false;
    missions::suppress(battery.world, battery.unit().id, 100, 900, false, 0);
    const Fixed x = battery.unit().x;
    battery.run(200);
    EXPECT_EQ(battery.unit().x, x);
    EXPECT_TRUE(battery.unit().orders.empty());
}

TEST(Suppress, IsNotForEverybody) {
    FlatWorld flat;
    // One type is altered step by step. Replacing the weapons also clears the flag set before, so
    // that the last refusal is due to the build options.
    UnitType type;
    EXPECT_FALSE(missions::suppressRule(type)) << "unarmed";
    type.weapons = {test::beam(100)};
    EXPECT_TRUE(missions::suppressRule(type));
    type.canFly = true;
    EXPECT_FALSE(missions::suppressRule(type)) << "a plane that cannot move";
    type.canFly = false;
    type.weapons[0].flags |= test::flag(WeaponFlag::ToAirWeapon);
    EXPECT_FALSE(missions::suppressRule(type)) << "fires at planes only";
    type.weapons = {test::beam(100)};
    type.buildOptions = {"tank"};
    EXPECT_FALSE(missions::suppressRule(type)) << "a factory";
}

}  // namespace
}  // namespace vh::sim::orders
