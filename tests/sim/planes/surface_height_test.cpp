/*
 * Checks how high a body rests and how it leans, on a land that rises evenly from west to east so
 * that each expected number can be worked out by hand. Ground height at a place is a quarter of
 * its x, and the sea level given to `tilt` decides which part lies under water. The tests go from
 * plain heights over leaning on slopes to the waves under a hovering body.
 */
#include "sim/planes/surface_height.h"

#include "sim/planes/terrain.h"
#include "tests/support/flat_world.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace vh::sim {
namespace {

// 64 x 64 cells that rise by a quarter from west to east.
void tilt(World& world, std::int32_t seaLevel) {
    std::vector<std::uint8_t> heights(64 * 64);
    // Columns are 16 units apart and rise by 4, up to 63 * 4 = 252, which still fits into a byte.
    for (std::size_t i = 0; i < heights.size(); ++i) heights[i] = static_cast<std::uint8_t>(i % 64 * 4);
    setTerrain(world.terrain, heights, 64, 64, seaLevel);
}

constexpr std::int32_t unitsOf(int whole) { return whole * 65536; }

TEST(SurfaceHeight, DependsOnWhatTheBodyRestsOn) {
    test::FlatWorld flat;
    tilt(flat.world, 100);
    UnitType& post = flat.type("post");  // a structure
    post.maxVelocity = Fixed();
    UnitType& walker = flat.type("walker");
    walker.upright = true;
    UnitType& skimmer = flat.type("skimmer");
    skimmer.upright = skimmer.canHover = true;
    skimmer.waterline = 3;
    UnitType& ship = flat.type("ship");
    ship.floater = true;
    ship.waterline = 5;
    // At x = 200 the ground is 50 high under a sea of 100. Post and walker rest on the bottom, the
    // skimmer floats at 100 - 3 = 97 and the ship at 100 - 5 = 95. At x = 600 the ground is 150,
    // which lifts the skimmer but not the ship.
    const struct {
        const UnitType* type;
        float x;
        int height;
    } cases[] = {{&post, 200, 50},     {&walker, 200, 50}, {&skimmer, 200, 97},
                 {&skimmer, 600, 150}, {&ship, 200, 95},   {&ship, 600, 95}};
    for (const auto& c : cases) {
        EXPECT_EQ(flat.add(*c.type, c.x, 300).groundHeight.floorInt(), c.height)
            << c.type->name << " at " << c.x;
    }
}

TEST(SurfaceHeight, LeansOnSlopes) {
    test::FlatWorld flat;
    tilt(flat.world, 0);
    UnitType& tank = flat.type("tank");
    tank.standOn(unitsOf(-16), unitsOf(16), unitsOf(-16), unitsOf(16));
    tank.pitchScale = tank.bankScale = Fixed::fromInt(1);
    Unit& unit = flat.add(tank, 400, 400);

    // The arc tangent of 1/4 is about 14.04 degrees, and with 65536 steps to a full turn that
    // makes 2555.
    const int slope = 2555;  // a rise of one in four
    const struct {
        std::int32_t heading;
        int pitch, roll;
    } cases[] = {
        {0x8000, 0, -slope}, {0, 0, slope}, {0x4000, slope, 0}, {0xC000, -slope, 0}};  // uphill is positive
    for (const auto& c : cases) {
        unit.heading = c.heading;
        settleOnSurface(flat.world, unit);
        EXPECT_EQ(unit.groundHeight.floorInt(), 100);
        EXPECT_NEAR(unit.motion.pitch, c.pitch, 4) << c.heading;
        EXPECT_NEAR(unit.motion.roll, c.roll, 4) << c.heading;
    }

    // The western corners would be at x = -11, where there is no ground to sample. The land at x =
    // 5 is only about 1 high, so 100 can only be the height from before.
    unit.x = Fixed::fromInt(5);  // a corner hangs over the border of the map
    settleOnSurface(flat.world, unit);
    EXPECT_EQ(unit.groundHeight.floorInt(), 100) << "it stays as it was";
}

TEST(SurfaceHeight, BobsOnWavesUntilItHasRested) {
    test::FlatWorld flat;
    tilt(flat.world, 200);
    UnitType& hover = flat.type("hover");
    hover.canHover = true;
    hover.pitchScale = Fixed::fromInt(1);
    hover.standOn(unitsOf(-16), unitsOf(16), unitsOf(-16), unitsOf(16));
    Unit& unit = flat.add(hover, 200, 200);
    flat.world.clock.tick = 1000;

    // Returns the strongest pitch over 32 phases, because a wave may be level at any single one.
    // It overwrites the unit's last step and speed, so each call sets up its own case.
    const auto leans = [&](std::uint32_t lastStep, Fixed speed) {
        unit.motion.lastStepTick = lastStep;
        unit.speed = speed;
        int most = 0;
        for (std::uint32_t phase = 0; phase < 32; ++phase) {
            std::int16_t pitch = 0;
            const Fixed height = surfaceHeight(flat.world, unit, phase, &pitch);
            EXPECT_NEAR(height.floorInt(), 200, 2);
            most = std::max(most, std::abs(pitch));
        }
        return most;
    };
    const int standing = leans(1000, Fixed());
    EXPECT_GT(standing, 0);
    // At 30 ticks to the second, 970 is one second before the clock's 1000 and the waves have
    // partly died down; 940 is two seconds before it.
    EXPECT_LT(leans(970, Fixed()), standing);
    EXPECT_EQ(leans(940, Fixed()), 0) << "two seconds after the last step";
    EXPECT_EQ(leans(1000, unit.maxSpeed), 0) << "at full speed";
}

}  // namespace
}  // namespace vh::sim
