/*
 * Checks the questions asked before a weapon fires: is the target within range, is the line to it
 * clear, was it found blocked before, does water come between, and would a large blast hurt
 * friends. A typical test stands one unit at 100, 100 and a second some way along x, often at the
 * exact distance where the answer changes. Terrain, walls and the unit grid have to be in place
 * before the question is put.
 */
#include "sim/combat/ranges.h"

#include "sim/planes/blocking.h"
#include "sim/planes/spatial.h"
#include "sim/planes/terrain.h"
#include "tests/sim/combat/arms.h"

#include <gtest/gtest.h>

namespace vh::sim::combat {
namespace {

using test::armed;
using test::beam;
using test::flag;
using test::FlatWorld;
using enum WeaponFlag;

Weapon mortar(std::int32_t range) {
    Weapon weapon = beam(range);
    weapon.flags = flag(Ballistic) | flag(Turret);
    weapon.launchKind = launch_kind::turret;
    weapon.weaponVelocity = Fixed::fromInt(5);
    // Says the same as weaponVelocity, 5 a tick at 30 ticks a second.
    weapon.velocityPerSecond = 150;
    return weapon;
}

TEST(Ranges, EndWhereTheWeaponsDo) {
    struct Case {
        const char* what;
        Weapon weapon;
        int x;
        bool reaches;
    };
    Weapon unaimed = mortar(300);
    unaimed.launchKind = launch_kind::none;
    // The shooter stands at x 100, so 200 is a distance of 100. The shell falls short at 299
    // although its range is 300, because a speed of 5 does not carry that far. In the last case
    // both units stand on one spot, and an arc of no length is refused.
    const Case cases[] = {
        {"a beam, to the last unit", beam(100), 200, true},
        {"and not farther", beam(100), 201, false},
        {"a shell without the power for its range", mortar(300), 399, false},
        {"a shell within its arc", mortar(300), 290, true},
        {"an arc without a turret", unaimed, 290, true},
        {"which has to lead somewhere", unaimed, 100, false},
    };
    for (const Case& c : cases) {
        FlatWorld flat;
        UnitType& tank = flat.type("tank");
        tank.weapons = {c.weapon};
        flat.add(tank, 100, 100);
        flat.add(tank, static_cast<float>(c.x), 100, 1);
        const auto& units = flat.world.roster.units;
        EXPECT_EQ(slotInRange(flat.world, units[0], units[1], 0), c.reaches) << c.what;
    }
}

TEST(Ranges, WallsStopOnlyWhatFliesStraightAndFar) {
    const auto with = [](Weapon weapon, WeaponFlag extra) {
        weapon.flags |= flag(extra);
        return weapon;
    };
    // The target is 60 units off each time, so it is the weapon's own range that decides: at 64 a
    // wall does not matter to a beam, at 65 it does. Arcs and NoExplode weapons pass at 200 as
    // well.
    const std::pair<Weapon, bool> cases[] = {{beam(200), false},
                                             {beam(64), true},
                                             {beam(65), false},
                                             {mortar(200), true},
                                             {with(beam(200), NoExplode), true}};
    for (const auto& [weapon, clear] : cases) {
        FlatWorld flat;
        UnitType& tank = flat.type("tank");
        tank.weapons = {weapon};
        flat.add(tank, 100, 100);
        flat.add(tank, 160, 100, 1);
        const auto& units = flat.world.roster.units;
        EXPECT_TRUE(slotClearShot(flat.world, units[0], units[1], 0));
        // One cell wide, x 128 to 144, between the two units.
        blockCells(flat.world, {8, 0, 1, 30}, true);
        EXPECT_EQ(slotClearShot(flat.world, units[0], units[1], 0), clear) << weapon.range;
    }
}

TEST(Ranges, RememberThreeBlockedShotsUntilSomebodyMoves) {
    FlatWorld flat;
    flat.add(armed(flat, "tank", 200), 100, 100);
    flat.add(flat.type("tank"), 160, 100, 1);
    Unit &shooter = flat.world.roster.units[0], &target = flat.world.roster.units[1];
    shooter.blocked = {.noArcTargetId = target.id,
                       .noArcCount = 2,
                       .noArcShooterX = 100,
                       .noArcShooterZ = 100,
                       .noArcTargetX = 160,
                       .noArcTargetZ = 100};
    EXPECT_FALSE(shotBlockedHere(shooter, target));
    shooter.blocked.noArcCount = 3;
    EXPECT_TRUE(shotBlockedHere(shooter, target));
    // Movement is measured from the remembered place, x 160: at 176 the memory still holds, and
    // one unit more, 177, ends it.
    target.x += Fixed::fromInt(16);
    EXPECT_TRUE(shotBlockedHere(shooter, target));
    target.x += Fixed::fromInt(1);
    EXPECT_FALSE(shotBlockedHere(shooter, target));
}

// The sea bed lies 30 below the surface.
TEST(Ranges, WaterKeepsTorpedoesInAndShellsOut) {
    struct Case {
        const char* what;
        void (*make)(UnitType&);
        int height;
        bool torpedo, shell;
    };
    // The prey's top is 20 above its height. The submarine's is at 75, under the surface at 80,
    // which keeps shells out; the tank at 70 stands in the water with its top at 90, so both
    // weapons reach it. At 81 a tank is clear of the water. The hovercraft is as high as the ship,
    // and canHover is what keeps torpedoes off it.
    const Case cases[] = {
        {"ship", [](UnitType& t) { t.floater = true; }, 80, true, true},
        {"submarine", [](UnitType& t) { t.floater = true; }, 55, true, false},
        {"tank in the shallows", [](UnitType&) {}, 70, true, true},
        {"tank ashore", [](UnitType&) {}, 81, false, true},
        {"hovercraft", [](UnitType& t) { t.floater = t.canHover = true; }, 80, false, true},
    };
    for (const Case& c : cases) {
        FlatWorld flat;
        setTerrain(flat.world.terrain, std::vector<std::uint8_t>(64 * 64, 50), 64, 64, 80);
        UnitType& ship = flat.type("ship");
        ship.floater = true;
        ship.modelTop = 20 << 16;
        ship.weapons = {beam(200), beam(200)};
        ship.weapons[0].flags |= flag(WaterWeapon);
        UnitType& prey = flat.type("prey");
        prey.modelTop = 20 << 16;
        c.make(prey);
        flat.add(ship, 100, 100).groundHeight = Fixed::fromInt(80);
        flat.add(prey, 200, 100, 1).groundHeight = Fixed::fromInt(c.height);
        const auto& units = flat.world.roster.units;
        EXPECT_EQ(vhWeaponReach(flat.world, units[0], units[1], 0), c.torpedo) << c.what;
        EXPECT_EQ(vhWeaponReach(flat.world, units[0], units[1], 1), c.shell) << c.what;
    }
}

TEST(Ranges, ASafeNukeSparesFriendsToTheEdgeOfItsBlast) {
    FlatWorld flat(3);
    flat.world.roster.players[2].team = 0;
    UnitType& silo = armed(flat, "silo", 2000);
    silo.weapons[0].areaOfEffect = 100;  // and 160 more
    flat.add(silo, 20, 20);
    const std::int32_t target = flat.add(flat.type("tank"), 600, 600, 1).id;
    flat.add(flat.type("tank"), 620, 600, 1);
    const auto isSafe = [&] {
        // Units have been added since the last question, so the grid is built anew before
        // nukeTargetSafe is asked.
        spatial::rebuildUnitGrid(flat.world);
        return nukeTargetSafe(flat.world, flat.world.roster.units[0], *flat.world.unit(target),
                              silo.weapons[0]);
    };
    EXPECT_TRUE(isSafe());
    // 261 units from the target, one past the 100 + 160 that have to be free of friends; the next
    // ally stands at exactly 260.
    flat.add(flat.type("tank"), 861, 600, 2);
    EXPECT_TRUE(isSafe());
    flat.add(flat.type("tank"), 600, 860, 2);
    EXPECT_FALSE(isSafe()) << "an ally";
}

}  // namespace
}  // namespace vh::sim::combat
