/*
 * Checks what a shot meets at a given point and whether the straight way to a target is free. The
 * first two tests call collisionAt for single points, against ground, water and map edge and then
 * against units, and look for the exact height at which the answer changes. The last one builds a
 * wall into the height map and asks chordClear about ways across it.
 */
#include "sim/combat/collision.h"

#include "sim/combat/shots.h"
#include "sim/planes/air_grid.h"
#include "sim/planes/terrain.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::sim::combat {
namespace {

constexpr std::uint32_t bit(WeaponFlag flag) { return 1U << static_cast<unsigned>(flag); }

Point3 at(std::int32_t x, std::int32_t height, std::int32_t z) {
    return {Fixed::fromInt(x), Fixed::fromInt(height), Fixed::fromInt(z)};
}

TEST(Collision, StopsShotsAtGroundAndWater) {
    struct Case {
        const char* what;
        Point3 point;
        std::uint32_t flags;
        Contact contact;
    };
    // A point level with the surface is still free: 60 passes over the sea and 59 hits it, and for
    // a torpedo the same holds at the bottom with 50 and 49. The map is 64 * 16 = 1024 wide, so
    // 1024 is the first place outside.
    const Case cases[] = {
        // the ground lies at 50, the sea at 60
        {"in the air", at(100, 60, 100), 0, Contact::Nothing},
        {"in the water", at(100, 59, 100), 0, Contact::Hit},
        {"a torpedo", at(100, 50, 100), bit(WeaponFlag::WaterWeapon), Contact::Nothing},
        {"a torpedo at the bottom", at(100, 49, 100), bit(WeaponFlag::WaterWeapon), Contact::Hit},
        {"touches units alone", at(100, 10, 100), bit(WeaponFlag::UnitsOnly), Contact::Nothing},
        {"west of the map", at(-1, 100, 100), bit(WeaponFlag::UnitsOnly), Contact::MapEdge},
        {"south of the map", at(100, 100, 1024), 0, Contact::MapEdge},
    };
    test::FlatWorld flat;
    setTerrain(flat.world.terrain, std::vector<std::uint8_t>(64 * 64, 50), 64, 64, 60);
    for (const Case& each : cases) {
        Weapon weapon;
        weapon.flags = each.flags;
        Fixed climb;
        EXPECT_EQ(collisionAt(flat.world, each.point, climb, weapon, 0).contact, each.contact) << each.what;
    }

    Weapon ball;
    ball.flags = bit(WeaponFlag::GroundBounce);
    // The climb is passed by reference and changed by the bounce: a fall of 8 comes back as a rise
    // of 2, a quarter of it.
    Fixed climb = Fixed::fromInt(-8);
    EXPECT_EQ(collisionAt(flat.world, at(100, 40, 100), climb, ball, 0).contact, Contact::Nothing);
    EXPECT_EQ(climb, Fixed::fromInt(2));
}

TEST(Collision, MeetsEveryBodyButThoseOfItsOwner) {
    test::FlatWorld flat(3);
    // Players 0 and 1 are allies, which shows that ownership and not the team lets a shot pass
    // through a unit.
    flat.world.roster.players[0].team = flat.world.roster.players[1].team = 1;
    UnitType &tank = flat.type("tank"), &plane = flat.type("plane");
    tank.upright = true;
    tank.modelTop = plane.modelTop = 20 << 16;
    plane.canFly = true;
    const std::int32_t ground = flat.add(tank, 104, 104, 1).id;
    Unit& flyer = flat.add(plane, 200, 200, 1);
    flyer.flightHeight = Fixed::fromInt(150);
    flyer.flightState = flight_state::airborne;
    // Height and flight state were set by hand, so the flyer has to be put into the air grid by
    // hand too, after both are right.
    air_grid::stampAirOccupant(flat.world, flyer);

    struct Case {
        Point3 point;
        int owner, hit;
    };
    // The tank's top is open, 69 hits and 70 misses. The plane is 20 high and flies at 150, and
    // both of its ends count: 150 and 170 hit, 149 and 171 miss.
    const Case cases[] = {
        {at(104, 69, 104), 0, ground},     // an ally's
        {at(104, 70, 104), 0, 0},          // over it
        {at(104, 69, 104), 1, 0},          // its own player's
        {at(200, 150, 200), 2, flyer.id},  // from below
        {at(200, 170, 200), 2, flyer.id},  // from above
        {at(200, 149, 200), 2, 0},        {at(200, 171, 200), 2, 0},
    };
    for (const Case& each : cases) {
        Fixed climb;
        EXPECT_EQ(collisionAt(flat.world, each.point, climb, {}, each.owner).unitId, each.hit)
            << each.point[1].floorInt() << " high, of player " << each.owner;
    }
}

// A wall 30 high crosses the map at x from 320 to 352.
TEST(Collision, TellsWhetherAWallHidesTheTarget) {
    test::FlatWorld flat;
    std::vector<std::uint8_t> heights(64 * 64, 50);
    for (std::size_t z = 0; z < 64; ++z)
        for (std::size_t x = 20; x <= 22; ++x) heights[z * 64 + x] = 80;
    setTerrain(flat.world.terrain, heights, 64, 64, 0);
    const std::int32_t tank = flat.add(flat.type("tank"), 600, 500).id;
    UnitType& longType = flat.type("ship");
    // Six cells are 96 units, so the ship reaches 48 to either side of its middle.
    longType.footprintX = 6;
    const std::int32_t ship = flat.add(longType, 600, 600).id;
    // The two near lengths are the stretches at the start and the end of the way in which ground
    // is forgiven. From 300 with 60 forgiven, looking begins at 360, behind the wall that ends at
    // 352.
    const auto clear = [&](std::int32_t fromX, std::int32_t height, std::int32_t toX, std::int64_t nearStart,
                           std::int64_t nearEnd, std::int32_t target) {
        return chordClear(flat.world, at(fromX, height, 500), at(toX, height, 500), {}, nearStart, nearEnd,
                          *flat.world.unit(target));
    };
    EXPECT_FALSE(clear(200, 60, 600, 0, 0, tank));
    EXPECT_TRUE(clear(200, 90, 600, 0, 0, tank)) << "above it";
    EXPECT_TRUE(clear(300, 60, 600, 60, 0, tank)) << "the gun stands at the wall";
    EXPECT_TRUE(clear(200, 60, 360, 0, 60, tank)) << "so does the target";
    EXPECT_FALSE(clear(200, 60, 360, 0, 60, ship)) << "whose ends stick out of it";
    // Both ends lie inside the wall, but a way of 3 units is too short to be blocked.
    EXPECT_TRUE(clear(330, 60, 333, 0, 0, tank)) << "no way at all";
}

}  // namespace
}  // namespace vh::sim::combat
