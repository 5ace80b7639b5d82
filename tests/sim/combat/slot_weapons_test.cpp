/*
 * Runs a flat world tick by tick and reads back what a unit's weapon slot makes of an enemy: the
 * body turns until the fixed gun bears and a shot falls, and a target without health is dropped.
 * Both tests draw on one unit type, whose turn rate and range set the limits they check.
 */
#include "sim/units/slots.h"
#include "tests/sim/combat/arms.h"

#include <cstdlib>
#include <gtest/gtest.h>

namespace vh::sim {
namespace {

using test::FlatWorld;

// A gun that is fixed to the body and has no script.
UnitType& hunter(FlatWorld& flat) {
    UnitType& type = flat.type("hunter");
    Weapon laser;
    laser.flags = test::flag(WeaponFlag::LineOfSight);
    laser.launchKind = launch_kind::straight;
    laser.defaultDamage = 10;
    laser.range = 300;
    laser.weaponVelocity = Fixed::fromInt(20);
    laser.reloadTicks = 30;
    type.weapons = {laser};
    type.turnInPlaceRate = 1000;
    type.sightDistance = 400;
    type.standingMoveOrder = 0;  // else it would attack, and its slots follow the order
    return type;
}

TEST(SlotWeapons, TurnAStandingUnitThatAimsWithItsBody) {
    FlatWorld flat;
    const std::int32_t id = flat.add(hunter(flat), 100, 500).id;
    flat.add(flat.type("target"), 300, 500, 1);
    std::int32_t before = flat.world.unit(id)->heading;
    int ticks = 0;
    // Stops at the first shot, so the heading kept in before is the one it was fired at.
    for (; flat.world.combat.shotSerial == 0 && ticks < 100; ++ticks) {
        flat.run(1);
        const std::int32_t now = flat.world.unit(id)->heading;
        EXPECT_LE(std::abs(now - before), 1000);
        before = now;
    }
    EXPECT_LT(ticks, 100);
    // The target lies 200 along x at the same z, which is a quarter of the 65536 steps of a
    // circle.
    EXPECT_NEAR(before, 0x4000, 512);
}

TEST(SlotWeapons, LeaveTheDeadAlone) {
    FlatWorld flat;
    const std::int32_t id = flat.add(hunter(flat), 100, 500).id;
    const std::int32_t target = flat.add(flat.type("target"), 100, 700, 1).id;
    flat.run(60);
    EXPECT_GT(flat.world.combat.shotSerial, 0U);
    EXPECT_EQ(flat.world.unit(id)->weapons.slotTarget[0], target);
    flat.world.unit(target)->health = Fixed();
    flat.run(1);
    EXPECT_EQ(flat.world.unit(id)->weapons.slotTarget[0], 0);
}

}  // namespace
}  // namespace vh::sim
