/*
 * Checks how guns are pointed: the straight course, the two arc solvers, the points that a unit's
 * script names, and the lead on a moving target. Solved angles are turned back into a velocity or
 * a flight and compared with the place aimed at, so a wrong sign or unit shows up as a miss. The
 * later tests share the scripted type built by gunner, whose piece offsets go into their expected
 * numbers.
 */
#include "sim/combat/aiming.h"

#include "sim/types/weapon.h"
#include "sim/units/piece_points.h"
#include "tests/support/flat_world.h"

#include <cmath>
#include <gtest/gtest.h>

namespace vh::sim {
namespace {

using test::FlatWorld;
using test::ScriptSource;
using enum cob::Opcode;

Point3 at(std::int32_t x, std::int32_t height, std::int32_t z) {
    return {Fixed::fromInt(x), Fixed::fromInt(height), Fixed::fromInt(z)};
}

Weapon gun(std::int32_t unitsPerTick) {
    Weapon weapon;
    weapon.weaponVelocity = Fixed::fromInt(unitsPerTick);
    return weapon;
}

TEST(Aiming, StraightShotsFlyToTheirTarget) {
    const Point3 from = at(500, 100, 500);
    for (const Point3& to : {at(600, 150, 500), at(400, 20, 380), at(500, 100, 900), at(380, 100, 620)}) {
        const auto course = combat::straightCourse(from, to);
        // Heading and pitch must lead back to the way to the target. The first way is (100, 50,
        // 0), 111.8 long, so at speed 10 a velocity of about (8.94, 4.47, 0) is expected.
        const Point3 velocity = combat::vhShotVelocity(course.heading, course.pitch, Fixed::fromInt(10));
        double length = 0;
        for (std::size_t axis = 0; axis < 3; ++axis)
            length += std::pow((to[axis] - from[axis]).toDouble(), 2);
        for (std::size_t axis = 0; axis < 3; ++axis)
            EXPECT_NEAR(velocity[axis].toDouble(),
                        10 * (to[axis] - from[axis]).toDouble() / std::sqrt(length), 0.08)
                << "axis " << axis;
    }
}

// Lets a shell fall and tells how high it is when it has covered the way.
double heightAtTarget(double distance, std::int16_t pitch, double speed, double gravity) {
    // Angles are 16-bit numbers with 65536 to a full turn, so 8192 is an eighth of a turn.
    const double angle = pitch * 2 * 3.14159265358979 / 65536;
    const double ticks = distance / (speed * std::cos(angle));
    return speed * std::sin(angle) * ticks - gravity / 2 * ticks * ticks;
}

TEST(Aiming, ShellsComeDownOnTheirTarget) {
    const FlatWorld flat;
    const double gravity = flat.world.rules.gravityPerTick / 65536.0;
    for (const std::int32_t rise : {0, 40}) {
        // The way is 300 by 400, so the shell covers 500 on the level, the distance given to
        // heightAtTarget.
        const Point3 from = at(100, 50, 100), to = at(400, 50 + rise, 500);
        for (const auto solve : {combat::vhBallisticPitch, combat::retailBallisticPitch}) {
            const auto pitch = solve(flat.world, from, to, gun(10));
            ASSERT_TRUE(pitch);
            EXPECT_NEAR(heightAtTarget(500, *pitch, 10, gravity), rise, 0.5);
            EXPECT_FALSE(solve(flat.world, from, at(900, 50, 900), gun(10))) << "out of reach";
            EXPECT_FALSE(solve(flat.world, from, at(100, 90, 100), gun(10))) << "straight above";
        }
    }

    Weapon mortar = gun(10);
    mortar.minBarrelAngle = 0.6f;
    EXPECT_FALSE(combat::vhBallisticPitch(flat.world, at(0, 50, 0), at(300, 50, 0), mortar))
        << "the low arc is below its barrel, the high one above an eighth of a turn";
}

TEST(Aiming, AGunReachesExactlyWhatItCanAimAt) {
    const FlatWorld flat;
    Weapon mortar = gun(10);
    for (const float least : {-0.2f, 0.0f, 0.17f, 0.6f, 1.2f}) {
        mortar.minBarrelAngle = least;
        // Zero distance is tried as well, and with a rise of 0 even the gun's own place: both
        // functions have to agree there too.
        for (const std::int32_t rise : {-200, -3, 0, 40, 300})
            for (std::int32_t away = 0; away < 1100; ++away) {
                const Point3 from = at(0, 250, 0), to = at(away, 250 + rise, 0);
                ASSERT_EQ(combat::vhArcReaches(flat.world, from, to, mortar),
                          combat::vhBallisticPitch(flat.world, from, to, mortar).has_value())
                    << "least " << least << ", rise " << rise << ", away " << away;
            }
    }
}

// Its muzzle is a piece ten units in front of it, its sweet spot one 20 units above.
UnitType& gunner(FlatWorld& flat) {
    // Both scripts answer with a piece number that they store in local 0: 1 is the flare, 2 the
    // spot.
    UnitType& type =
        flat.scripted("gunner", {.scripts = {{"QuerySecondary", {PushConst, 1, PopLocal, 0, Return}},
                                             {"SweetSpot", {PushConst, 2, PopLocal, 0, Return}}},
                                 .pieces = {"base", "flare", "spot"}});
    type.modelPieces = {{.script = 0},
                        {.offset = {0, 0, -10 * 65536}, .parent = 0, .script = 1},
                        {.offset = {0, 20 * 65536, 0}, .parent = 0, .script = 2}};
    type.weapons = {gun(10)};
    // Weapon 0 of the type is number 1 to the script, which is why QuerySecondary is asked for its
    // muzzle.
    type.scriptWeaponNumber = {1};
    return type;
}

TEST(Aiming, AsksTheScriptByTheNumberThatItKnows) {
    FlatWorld flat;
    const std::int32_t id = flat.add(gunner(flat), 100, 100).id;
    EXPECT_EQ(muzzlePoint(flat.world, id, 0), at(100, 0, 110));
    EXPECT_EQ(sweetSpot(flat.world, id), at(100, 20, 100));
}

TEST(Aiming, OldHandsLeadAMovingTarget) {
    FlatWorld flat;
    const UnitType& type = gunner(flat);
    const std::int32_t first = flat.add(type, 100, 100).id;
    Unit& target = flat.add(type, 100, 500, 1);
    target.heading = 0x4000;
    target.speed = Fixed::fromInt(1);
    Unit& shooter = *flat.world.unit(first);
    const auto aimedAt = [&](const Weapon& weapon) {
        return combat::vhTargetPoint(flat.world, shooter, {&target}, weapon)[0].toDouble();
    };
    EXPECT_EQ(aimedAt(gun(10)), 100);
    shooter.hits.kills = 6;
    // The shell needs 40 ticks for 400 units, while the target drives 40 along x. Six kills give
    // 0.8 of that lead, so x is 132; without kills it is the target's present 100.
    EXPECT_NEAR(aimedAt(gun(10)), 100 + 0.8 * 40, 0.1);

    const auto aim = combat::queryWeaponAim(flat.world, shooter, target, 0);
    ASSERT_TRUE(aim);
    // The lead is 32 to the side and the way 390, which is 400 less the 10 that the muzzle stands
    // out. That makes about 854 of the 65536 in a turn.
    EXPECT_NEAR(aim->facing, std::atan2(32, 390) / 2 / 3.14159265 * 65536, 20);
    target.health = Fixed();
    EXPECT_FALSE(combat::queryWeaponAim(flat.world, shooter, target, 0));
}

}  // namespace
}  // namespace vh::sim
