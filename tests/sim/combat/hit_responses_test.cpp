/*
 * Checks what a unit does when it is hit: whether it goes after its attacker, just turns its gun,
 * or drops its orders. Ambush sets up three tanks of three players, the other two 100 units from
 * the victim and within its range of 300, and hit reports a blow from the attacker to the victim.
 */
#include "sim/combat/hits.h"
#include "sim/orders/entry.h"
#include "sim/units/slots.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::sim::combat {
namespace {

struct Ambush : test::FlatWorld {
    std::int32_t victim = 0, attacker = 0, other = 0;

    Ambush() : FlatWorld(3) {
        Weapon gun;
        gun.range = 300;
        gun.weaponVelocity = Fixed::fromInt(20);
        gun.flags = 1U << static_cast<unsigned>(WeaponFlag::LineOfSight);
        gun.launchKind = launch_kind::straight;
        gun.defaultDamage = 10;
        type("tank").weapons = {gun};
        type("tank").categories = {"tank"};
        victim = add(type("tank"), 300, 300, 0).id;
        attacker = add(type("tank"), 400, 300, 1).id;
        other = add(type("tank"), 300, 400, 2).id;
        run(1);
    }
    Unit& hit() {
        vhHitResponse(world, *world.unit(victim), world.unit(attacker));
        return *world.unit(victim);
    }
    std::int32_t aimsAt() { return world.unit(victim)->weapons.slotTarget[0]; }
};

TEST(HitResponses, SendAnIdleUnitAgainstItsAttacker) {
    Ambush ambush;
    const Unit& unit = ambush.hit();
    ASSERT_EQ(unit.orders.size(), 2U) << "and back to its post";
    EXPECT_TRUE(unit.orders.front().autoAttack);
    EXPECT_EQ(unit.orders.front().targetId, ambush.attacker);
    EXPECT_EQ(unit.hits.lastHitTick, 2);
}

TEST(HitResponses, LeaveAlliesAndUnwantedPreyAlone) {
    Ambush ambush;
    // All three units share this type, so the victim refuses to chase tanks, its attacker among
    // them.
    ambush.type("tank").noChaseCategory = {"tank"};
    EXPECT_TRUE(ambush.hit().orders.empty());
    EXPECT_EQ(ambush.aimsAt(), ambush.attacker) << "shoots from where it stands";

    Ambush friendly;
    friendly.world.roster.players[1].team = 0;
    EXPECT_TRUE(friendly.hit().orders.empty());
    // Zero means that the slot has no target; unit ids start at 1.
    EXPECT_EQ(friendly.aimsAt(), 0);
}

TEST(HitResponses, TurnTheGunsOfAUnitThatHasOrders) {
    Ambush ambush;
    orders::order(ambush.world, ambush.victim, 600, 300, false);
    setSlotTarget(*ambush.world.unit(ambush.victim), 0, ambush.other);
    ambush.hit();
    EXPECT_EQ(ambush.aimsAt(), ambush.other) << "is already busy with somebody in reach";
    // From 100 units away to about 608, beyond the gun's range of 300, so the slot is free for the
    // attacker. The order given above stays the only one.
    ambush.world.unit(ambush.other)->x = Fixed::fromInt(900);
    EXPECT_EQ(ambush.hit().orders.size(), 1U);
    EXPECT_EQ(ambush.aimsAt(), ambush.attacker);
}

TEST(HitResponses, CallAComputerPlayerToTheHelpOfItsCapturers) {
    Ambush ambush;
    ambush.world.roster.players[0].computer = true;
    UnitType& thief = ambush.type("thief");
    thief.canCapture = 1;
    Unit& unit = ambush.add(thief, 200, 200, 0);
    orders::order(ambush.world, unit.id, 600, 300, false);
    // There is no attacker to name here, and the order goes all the same.
    vhHitResponse(ambush.world, unit, nullptr);
    EXPECT_TRUE(unit.orders.empty());
}

}  // namespace
}  // namespace vh::sim::combat
