/*
 * Flies planes over a small square map of 16-unit cells and checks where and how they come down.
 * Airfield sets up one plane type; a test adds planes, sends them off through the order entry or
 * the flight module and lets the world run. Results are read back from the units by id: height,
 * flight state, orders left and the distance to a point as away() measures it.
 */
#include "sim/flight/flight.h"

#include "sim/core/trig.h"
#include "sim/orders/entry.h"
#include "sim/planes/terrain.h"
#include "tests/support/flat_world.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace vh::sim {
namespace {

struct Airfield : test::FlatWorld {
    explicit Airfield(int cells = 64) : FlatWorld(2, cells) {
        UnitType& plane = type("plane");
        plane.canFly = true;
        plane.footprintX = plane.footprintZ = 2;
        plane.maxVelocity = Fixed::fromInt(8);
        plane.turnRate = 900;
        plane.cruiseAlt = 100;
    }
    // Gives the id and not the unit, so that tests look the unit up afresh after the world has
    // run.
    std::int32_t plane(float x, float z) { return add(type("plane"), x, z).id; }
    const Unit& unit(std::int32_t id) { return *world.unit(id); }
};

std::int64_t away(const Unit& unit, std::int32_t x, std::int32_t z) {
    return static_cast<std::int64_t>(isqrt64(
        static_cast<std::uint64_t>(distanceSq(unit.x, unit.z, Fixed::fromInt(x), Fixed::fromInt(z)))));
}

TEST(Flight, TakesAMoveThroughTheAirToTheGroundThere) {
    Airfield field;
    const std::int32_t id = field.plane(100, 100);
    orders::order(field.world, id, 800, 700, false);
    int arrivedAt = 0, highest = 0;
    for (int tick = 1; tick <= 500; ++tick) {
        field.run(1);
        highest = std::max(highest, field.unit(id).flightHeight.floorInt());
        // Keeps the first tick within 16 units, one cell, of the goal. 0 stands for not arrived
        // yet, which is why the test also asks for more than 0.
        if (arrivedAt == 0 && away(field.unit(id), 800, 700) < 16) arrivedAt = tick;
    }
    EXPECT_LT(arrivedAt, 200) << "922 map units at 8 a tick, and the take-off";
    EXPECT_GT(arrivedAt, 0);
    EXPECT_EQ(highest, 150) << "ground and cruise altitude";
    EXPECT_EQ(field.unit(id).flightState, 1);
    EXPECT_EQ(field.unit(id).flightHeight, Fixed::fromInt(50));
    EXPECT_LT(away(field.unit(id), 800, 700), 16);
    EXPECT_TRUE(field.unit(id).orders.empty());
    EXPECT_EQ(field.unit(id).flight.landingCount, 1U);
}

TEST(Flight, LandsACrowdSideBySide) {
    Airfield field;
    std::vector<std::int32_t> ids;
    for (int i = 0; i < 16; ++i)
        ids.push_back(
            field.plane(100 + 48 * static_cast<float>(i % 4), 100 + 48 * static_cast<float>(i / 4)));
    for (const std::int32_t id : ids) orders::order(field.world, id, 600, 600, false);
    field.run(1200);
    for (const std::int32_t id : ids) {
        EXPECT_EQ(field.unit(id).flightState, 1);
        EXPECT_LT(away(field.unit(id), 600, 600), 400);
        for (const std::int32_t other : ids) {
            const Unit& neighbour = field.unit(other);
            // Taking just the smaller ids checks each pair once and leaves out the plane itself.
            // Two footprints of 2 cells side by side are 32 units apart; 30 leaves room for
            // rounding to whole units.
            if (other < id) {
                EXPECT_GE(away(field.unit(id), neighbour.x.floorInt(), neighbour.z.floorInt()), 30);
            }
        }
    }
}

TEST(Flight, ClimbsBeforeAHill) {
    Airfield field;
    std::vector<std::uint8_t> heights(64 * 64, 50);
    // Columns 30 to 33 are a ridge from x 480 to 544. It is 170 high, while cruising over the
    // plain means 50 + 100 = 150, so a plane that kept its height would fly into it.
    for (std::size_t z = 0; z < 64; ++z)
        for (std::size_t x = 30; x < 34; ++x) heights[z * 64 + x] = 170;
    setTerrain(field.world.terrain, heights, 64, 64, 0);
    const std::int32_t id = field.plane(100, 500);
    orders::order(field.world, id, 900, 500, false);
    // A plane that does not get between 400 and 600 leaves this at 1000, and the second check
    // below fails.
    std::int32_t closest = 1000;
    for (int tick = 0; tick < 150; ++tick) {
        field.run(1);
        const Unit& unit = field.unit(id);
        if (unit.x > Fixed::fromInt(400) && unit.x < Fixed::fromInt(600))
            closest = std::min(
                closest, unit.flightHeight.floorInt() - groundHeightAt(field.world.terrain, unit.x, unit.z));
    }
    EXPECT_GT(closest, 0) << "above the ground";
    EXPECT_LT(closest, 200) << "it has passed the hill";
}

// A factory hands its flyers over without a place to go to.
TEST(Flight, ParksNewFlyersRoundTheirFactory) {
    Airfield field;
    UnitType& factory = field.type("factory");
    factory.maxVelocity = Fixed();
    factory.footprintX = factory.footprintZ = 6;
    const std::int32_t home = field.add(factory, 200, 500).id;
    for (int i = 0; i < 8; ++i) {
        const std::int32_t id = field.plane(200, 500);
        flight::queueFlyerPark(field.world, id, home, 150);
        // Time enough to land, so that the next flyer finds the earlier ones parked.
        field.run(400);
        EXPECT_EQ(field.unit(id).flightState, 1);
        // Its own size, half the diagonal of the factory, and as much as was asked for; across the factory
        // where that would leave the map.
        EXPECT_NEAR(static_cast<double>(away(field.unit(id), 200, 500)), 32 + 67 + 150, 80) << i;
        EXPECT_GT(field.unit(id).x, Fixed());
    }
}

}  // namespace
}  // namespace vh::sim
