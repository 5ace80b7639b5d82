/*
 * Checks projectiles once they are in the air: steering, fuses, interception, bursts and falling
 * bombs, and the cap on how many there can be. Sky puts shots straight into the world's list, and
 * the tests then call tickProjectiles themselves, mostly after raising the clock, so the rest of
 * the world stands still in between. What is left in the list, the health of units and the hit
 * effects show the outcome.
 */
#include "sim/combat/shots.h"

#include "tests/support/flat_world.h"

#include <deque>
#include <gtest/gtest.h>
#include <vector>

namespace vh::sim::combat {
namespace {

constexpr std::uint32_t bit(WeaponFlag flag) { return 1U << static_cast<unsigned>(flag); }

struct Sky : test::FlatWorld {
    // Projectiles point to their weapon, and a deque leaves its elements in place when it grows at
    // the end.
    std::deque<Weapon> weapons;

    Weapon& weapon(std::uint32_t flags) {
        Weapon& made = weapons.emplace_back();
        made.flags = flags;
        made.defaultDamage = 100;
        made.weaponVelocity = Fixed::fromInt(10);
        made.turnRate = 1000;
        return made;
    }
    // The reference holds until the next shot is added, as the list is a vector; tests that need a
    // shot for longer keep its serial or a copy.
    Projectile& shoot(const Weapon& weapon, std::int32_t x, std::int32_t height, std::int32_t z) {
        Projectile& shot = world.combat.projectiles.emplace_back();
        shot.weapon = &weapon;
        shot.x = Fixed::fromInt(x);
        shot.y = Fixed::fromInt(height);
        shot.z = Fixed::fromInt(z);
        shot.speed = weapon.weaponVelocity;
        shot.life = neverTick;
        shot.endTick = 1000;
        shot.serial = ++world.combat.shotSerial;
        return shot;
    }
    int fly() {  // ticks until nothing is in the air
        int ticks = 0;
        for (; !world.combat.projectiles.empty() && ticks < 1000; ++ticks) {
            ++world.clock.tick;
            tickProjectiles(world);
        }
        return ticks;
    }
};

TEST(Shots, OfGuidedMissilesFollowTheirTarget) {
    Sky sky;
    UnitType& tank = sky.type("tank");
    tank.upright = true;
    tank.modelTop = 20 << 16;
    const std::int32_t target = sky.add(tank, 800, 300, 1).id;
    Projectile& missile = sky.shoot(sky.weapon(bit(WeaponFlag::Guidance)), 200, 60, 300);
    missile.vhSelfProp = true;
    missile.targetId = target;
    missile.steerHeading = 0x8000;  // leaves it at a right angle
    // 600 units at 10 a tick take 60 ticks in a straight line; the limit of 100 leaves room for
    // the turn.
    EXPECT_LT(sky.fly(), 100);
    EXPECT_EQ(sky.world.unit(target)->health, Fixed::fromInt(400));
    EXPECT_EQ(sky.world.output.hitFx.size(), 1U);
}

TEST(Shots, OfTorpedoesSteerOnlyUnderWater) {
    Sky sky;
    sky.world.terrain.seaLevel = 100;
    Projectile& torpedo =
        sky.shoot(sky.weapon(bit(WeaponFlag::Guidance) | bit(WeaponFlag::WaterWeapon)), 200, 110, 300);
    torpedo.vhSelfProp = true;
    torpedo.aimX = Fixed::fromInt(800);
    torpedo.aimY = Fixed::fromInt(80);
    torpedo.aimZ = Fixed::fromInt(300);
    const auto flown = [&](int ticks) {
        for (int i = 0; i < ticks; ++i) ++sky.world.clock.tick, tickProjectiles(sky.world);
        return sky.world.combat.projectiles.front().x.floorInt();
    };
    // It starts 10 above the sea, and its x stays as it was although the aim lies 600 units off.
    EXPECT_EQ(flown(5), 200) << "falls";
    EXPECT_GT(flown(60), 400);
}

// Nothing that its own fuse has set off flies on, whatever it does to what it meets.
TEST(Shots, EndWithTheirFuse) {
    for (const std::uint32_t flags :
         {bit(WeaponFlag::BurnBlow), bit(WeaponFlag::BurnBlow) | bit(WeaponFlag::NoExplode)}) {
        Sky sky;
        Projectile& rocket = sky.shoot(sky.weapon(flags), 500, 200, 500);
        rocket.vhSelfProp = true;
        rocket.endTick = 10;
        EXPECT_EQ(sky.fly(), 10);
        EXPECT_EQ(sky.world.output.hitFx.size(), 1U);
    }
}

TEST(Shots, OfInterceptorsTakeTheirNeighboursAlongOnce) {
    Sky sky;
    Weapon& interceptor = sky.weapon(bit(WeaponFlag::Interceptor) | bit(WeaponFlag::NoExplode));
    interceptor.areaOfEffect = 50;
    const std::uint32_t missile = sky.shoot(sky.weapon(0), 500, 300, 500).serial;
    const std::uint32_t beyond = sky.shoot(sky.weapon(0), 500, 300, 620).serial;
    for (const std::int32_t z : {530, 560}) {  // the second reaches what the first does not
        Projectile& shot = sky.shoot(interceptor, 500, 300, z);
        shot.vhSelfProp = true;
        shot.chaseSerial = missile;
    }
    ++sky.world.clock.tick;
    tickProjectiles(sky.world);
    // Three shots are gone, the missile and both interceptors, and there are three effects, so
    // none is counted twice. The shot beyond starts 60 units from the nearer interceptor and flies
    // on.
    EXPECT_EQ(sky.world.output.hitFx.size(), 3U);
    ASSERT_EQ(sky.world.combat.projectiles.size(), 1U);
    EXPECT_EQ(sky.world.combat.projectiles.front().serial, beyond);
    EXPECT_EQ(shotBySerial(sky.world, missile), nullptr);
}

TEST(Shots, OfBurstsRepeatTheFirst) {
    Sky sky;
    sky.world.rules.gravityPerTick = 0;
    sky.type("gun").upright = true;
    const std::int32_t gun = sky.add(sky.type("gun"), 300, 300).id;
    sky.type("gun").weapons.push_back(sky.weapon(0));
    // A copy, because the list is emptied next: shoot has filled in the fields for the burst, and
    // just the burst's own shots are to be counted.
    Projectile shot = sky.shoot(sky.weapon(0), 300, 400, 300);
    sky.world.combat.projectiles.clear();
    shot.vhBallistic = true;
    shot.vx = Fixed::fromInt(5);
    WeaponBurst& burst = sky.world.combat.weaponBursts.emplace_back();
    burst.unitId = gun;
    burst.shotsLeft = 3;
    burst.interval = 2;
    burst.nextTick = 1;
    burst.repeatsShot = true;
    burst.shot = shot;
    std::vector<std::size_t> inTheAir;
    for (int i = 0; i < 7; ++i) {
        ++sky.world.clock.tick;
        tickProjectiles(sky.world);
        inTheAir.push_back(sky.world.combat.projectiles.size());
    }
    // With nextTick at 1 and an interval of 2, the three shots come in ticks 1, 3 and 5.
    EXPECT_EQ(inTheAir, (std::vector<std::size_t>{1, 1, 2, 2, 3, 3, 3}));
    EXPECT_TRUE(sky.world.combat.weaponBursts.empty());
    const std::vector<Projectile>& shots = sky.world.combat.projectiles;
    // The first shot is 2 ticks ahead at 5 units a tick. The serials below show that a repeated
    // shot gets a number of its own and not the copied one.
    EXPECT_EQ(shots[0].x - shots[1].x, Fixed::fromInt(10));
    EXPECT_EQ(shots[2].serial, shots[0].serial + 2);
}

// Bombs that are no shells fall for a time and then find somebody beside them.
TEST(Shots, ThatFallExplodeOnWhoeverIsNearest) {
    Sky sky;
    Weapon& bomb = sky.weapon(bit(WeaponFlag::Dropped));
    bomb.guidanceKind = guidance_kind::falls;
    const std::int32_t enemy = sky.add(sky.type("tank"), 530, 500, 1).id;
    const std::int32_t own = sky.add(sky.type("tank"), 510, 500, 0).id;
    Projectile& shot = sky.shoot(bomb, 500, 300, 500);
    shot.flatX = shot.x;
    shot.flatZ = shot.z;
    shot.life = 8;
    EXPECT_EQ(sky.fly(), 8);
    // The enemy is 30 units from the bomb and the tank of player 0 just 10, yet the nearer one is
    // spared.
    EXPECT_EQ(sky.world.unit(enemy)->health, Fixed::fromInt(400));
    EXPECT_EQ(sky.world.unit(own)->health, Fixed::fromInt(500));
}

// As a modded weapon would have it: each burst begins the next before it has fired a shot.
TEST(Shots, WithoutEndTakeThePlaceOfTheOldest) {
    constexpr std::size_t most = 65536, tooMany = 10;
    Sky sky;
    const Weapon& weapon = sky.weapon(0);
    sky.type("gun").weapons.push_back(weapon);
    const std::int32_t gun = sky.add(sky.type("gun"), 300, 300).id;
    for (std::size_t i = 0; i < most + tooMany; ++i) {
        sky.shoot(weapon, 500, 400, 500).vhLineOfSight = true;
        WeaponBurst& burst = sky.world.combat.weaponBursts.emplace_back();
        burst.unitId = gun;
        burst.shotsLeft = 100;
        // Far ahead of the clock, so no burst fires and adds shots of its own to the count.
        burst.nextTick = 1000;
        // Serves here as a number to tell the bursts apart.
        burst.targetId = static_cast<std::int32_t>(i);
    }
    tickProjectiles(sky.world);
    const Combat& combat = sky.world.combat;
    ASSERT_EQ(combat.projectiles.size(), most);
    // The shots are numbered from 1 to 65546; the first 10 give way, so 11 is now the oldest. The
    // bursts are numbered from 0, so their oldest is 10.
    EXPECT_EQ(combat.projectiles.front().serial, tooMany + 1);
    ASSERT_EQ(combat.weaponBursts.size(), most);
    EXPECT_EQ(combat.weaponBursts.front().targetId, static_cast<std::int32_t>(tooMany));
    EXPECT_TRUE(sky.world.output.hitFx.empty()) << "they do not explode";
}

}  // namespace
}  // namespace vh::sim::combat
