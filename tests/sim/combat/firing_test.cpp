/*
 * Checks how a weapon that asks a unit script to aim gets from a target to a shot: waiting,
 * reloading, aiming, bursts, stockpiles and interception. Range puts a gun and a target into a
 * flat world, and ticksToShot offers that target to weapon slot 0 tick after tick until the
 * world's shot counter moves. The tests compare the number of ticks this took and look at the
 * newest projectile to see where the shot goes.
 */
#include "sim/combat/firing.h"

#include "sim/units/unit_scripts.h"
#include "tests/sim/combat/arms.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

using test::Code;
using test::FlatWorld;
using enum cob::Opcode;

Weapon cannon() {
    Weapon weapon;
    weapon.flags = test::flag(WeaponFlag::Turret) | test::flag(WeaponFlag::Ballistic);
    weapon.launchKind = launch_kind::turret;
    weapon.range = 300;
    weapon.weaponVelocity = Fixed::fromInt(10);
    weapon.reloadTicks = 45;
    return weapon;
}

// A gun and a target 200 units away. The gun's script is the test's.
struct Range {
    explicit Range(const Weapon& weapon, Code aim) {
        UnitType& type = flat.scripted("gun", {.scripts = {{"AimPrimary", std::move(aim)}}, .statics = 1});
        type.weapons = {weapon};
        type.maxVelocity = Fixed();
        flat.add(type, 100, 100);
        flat.add(flat.type("target"), 100, 300, 1);
    }
    Unit& gun() { return flat.world.roster.units[0]; }

    // Ticks until the gun has fired, at most 100.
    int ticksToShot() {
        const std::uint32_t before = flat.world.combat.shotSerial;
        for (int tick = 0; tick < 100; ++tick) {
            // The weapon is ticked before the world, so a shot on the first call counts as 0
            // ticks.
            combat::tickScriptWeapon(flat.world, gun(), {.unit = &flat.world.roster.units[1]}, 0, true);
            if (flat.world.combat.shotSerial != before) return tick;
            flat.run(1);
        }
        return 100;
    }

    FlatWorld flat;
};

TEST(ScriptWeapon, WaitsForItsScript) {
    struct Case {
        const char* what;
        Code aim;
        int ticks;
    };
    // Pushes the old value of the static, sets the static to 1 and returns the old value: 0 at the
    // first call, which refuses, and 1 at the next, which lets the gun fire a tick later.
    const Code refusesOnce = {PushStatic, 0, PushConst, 1, PopStatic, 0, Return};
    // Sleep counts milliseconds, and 1000 of them make 30 ticks. The third script jumps back to
    // its start without returning, so ticksToShot runs into its limit of 100.
    const Case cases[] = {
        {"aims at once", {PushConst, 1, Return}, 0},
        {"takes a second", {PushConst, 1000, Sleep, PushConst, 1, Return}, 30},
        {"never gets there", {PushConst, 100, Sleep, Jump, 0}, 100},
        {"refuses at first", refusesOnce, 1},
    };
    for (const Case& c : cases) EXPECT_EQ(Range(cannon(), c.aim).ticksToShot(), c.ticks) << c.what;
}

TEST(ScriptWeapon, LoadsFasterWithExperienceAndSlowerWhenDamaged) {
    struct Case {
        std::uint16_t kills;
        int health;
        std::int32_t ticks;
    };
    // The expected loads start from the cannon's 45 ticks: 5 kills take off 5 percent, 42.75 cut
    // to 42, and 30 kills take off 30 percent, 31.5 cut to 31. With no health left it is 20
    // percent more, 54.
    for (const Case& c : {Case{0, 500, 45}, {5, 500, 42}, {30, 500, 31}, {0, 0, 54}}) {
        Range range(cannon(), {PushConst, 1, Return});
        range.gun().hits.kills = c.kills;
        range.gun().health = Fixed::fromInt(c.health);
        EXPECT_EQ(range.ticksToShot(), 0);
        EXPECT_EQ(range.gun().weapons.reloadLeft[0], c.ticks);
    }
}

TEST(ScriptWeapon, HitsWhatItAimsAt) {
    Range range(cannon(), {PushConst, 1, Return});
    range.gun().heading = 0x2345;  // the turret makes up for it
    ASSERT_EQ(range.ticksToShot(), 0);
    const Projectile& shot = range.flat.world.combat.projectiles.back();
    EXPECT_NEAR(shot.vx.toDouble(), 0, 0.1);
    EXPECT_GT(shot.vz.toDouble(), 8);
    EXPECT_GT(shot.vy.toDouble(), 0);
    EXPECT_EQ(shot.targetId, 2);
}

TEST(ScriptWeapon, BurstsRepeatTheirFirstShot) {
    Weapon weapon = cannon();
    weapon.burst = 3;
    weapon.burstRate = 4;
    Range range(weapon, {PushConst, 1, Return});
    EXPECT_EQ(range.ticksToShot(), 4) << "the first shot comes an interval later";
    EXPECT_GT(range.gun().weapons.reloadLeft[0], 0);
    // Two more shots, 4 ticks apart, fit into 20 ticks, while the reload of 45 is too long for a
    // second burst.
    range.flat.run(20);
    EXPECT_EQ(range.flat.world.combat.shotSerial, 3U);
}

Weapon missile(std::uint32_t more = 0) {
    Weapon weapon;
    for (const WeaponFlag which : {WeaponFlag::VLaunch, WeaponFlag::SelfProp, WeaponFlag::Stockpile})
        weapon.flags |= test::flag(which);
    weapon.flags |= more;
    weapon.launchKind = launch_kind::upwards;
    weapon.range = weapon.coverage = 1000;
    weapon.weaponVelocity = Fixed::fromInt(10);
    return weapon;
}

TEST(ScriptWeapon, FiresAsManyMissilesAsItHas) {
    Range range(missile(), {PushConst, 1, Return});
    EXPECT_EQ(range.ticksToShot(), 100);
    range.gun().weapons.stockpile[0] = 1;
    EXPECT_EQ(range.ticksToShot(), 0);
    EXPECT_GT(range.flat.world.combat.projectiles.back().vy, Fixed()) << "straight up";
    EXPECT_EQ(range.ticksToShot(), 100);
}

TEST(ScriptWeapon, InterceptorsChaseWhatComes) {
    Range range(missile(test::flag(WeaponFlag::Interceptor)), {PushConst, 1, Return});
    range.gun().weapons.stockpile[0] = 1;
    EXPECT_EQ(range.ticksToShot(), 100) << "there is nothing to shoot down";
    EXPECT_EQ(range.gun().weapons.stockpile[0], 1);

    const Weapon comet = missile(test::flag(WeaponFlag::Targetable));
    Projectile coming;
    coming.weapon = &comet;
    coming.ownerPlayer = 1;
    coming.serial = 77;
    coming.life = neverTick;
    // This point is about 71 units from the gun, well inside the coverage of 1000.
    coming.aimX = coming.aimZ = Fixed::fromInt(150);
    range.flat.world.combat.projectiles.push_back(coming);
    EXPECT_LE(range.ticksToShot(), 1);
    EXPECT_EQ(range.flat.world.combat.projectiles.back().chaseSerial, 77U);
}

}  // namespace
}  // namespace vh::sim
