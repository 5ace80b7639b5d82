/*
 * Tests the grid that notes which flyer holds an air cell, and the check whether a flyer may land
 * at a place. A flyer enters the grid when its flight state turns airborne, is stamped anew when
 * it moves, and leaves when it lands or dies. A cell that is taken keeps its holder, and later
 * comers wait until it falls free. The landing check weighs terrain, ground units, other flyers
 * and what the player has explored.
 */
#include "sim/planes/air_grid.h"

#include "sim/flight/flight.h"
#include "sim/planes/terrain.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

struct Sky : test::FlatWorld {
    Sky() {
        UnitType& plane = type("plane");
        plane.canFly = true;
        plane.footprintX = plane.footprintZ = 2;
        plane.cruiseAlt = 100;
    }
    // Cells are 16 wide, so the centre of a 2 by 2 footprint lies 16 past the start of its first
    // cell: cell 10 gives 176.
    Unit& flyer(std::int32_t x, std::int32_t z) {  // first cell
        Unit& unit = add(type("plane"), static_cast<float>(x * 16 + 16), static_cast<float>(z * 16 + 16));
        flight::changeFlightState(world, unit, flight_state::airborne);
        return unit;
    }
    std::int32_t holder(std::int32_t x, std::int32_t z) const {
        return world.movement.airCells.cells[world.terrain.landNav.indexOf({x, z})];
    }
    void moveTo(std::int32_t id, float x, float z) {
        Unit& unit = *world.unit(id);
        unit.x = Fixed::fromFloat(x);
        unit.z = Fixed::fromFloat(z);
        // Writing the position leaves the grid as it was, so the stamp has to follow to move the
        // cells over.
        air_grid::stampAirOccupant(world, unit);
    }
};

TEST(AirGrid, LeavesACellToWhoeverCameFirstUntilItHasGone) {
    Sky sky;
    const std::int32_t first = sky.flyer(10, 10).id, second = sky.flyer(11, 11).id,
                       third = sky.flyer(11, 11).id;
    EXPECT_EQ(sky.holder(11, 11), first);
    EXPECT_EQ(sky.holder(12, 12), second);
    // The new place is far from cells 10 to 12, so the first gives up its old ones: 10, 10 falls
    // free, and 11, 11 passes to the second, the next to have come.
    sky.moveTo(first, 500, 500);
    EXPECT_EQ(sky.holder(10, 10), 0);
    EXPECT_EQ(sky.holder(11, 11), second);

    // One that dies or lands leaves nothing behind.
    sky.world.unit(second)->deathAge = 0;
    air_grid::updateAirOccupancy(sky.world);
    EXPECT_EQ(sky.holder(12, 12), third);
    flight::changeFlightState(sky.world, *sky.world.unit(third), flight_state::onGround);
    EXPECT_EQ(sky.holder(12, 12), 0);
    EXPECT_TRUE(sky.world.movement.airCells.waiting.empty());
}

TEST(AirGrid, TellsWhereAFlyerCanLand) {
    Sky sky;
    World& world = sky.world;
    std::vector<std::uint8_t> heights(64 * 64, 50);
    for (std::size_t z = 0; z < 64; ++z) {
        heights[z * 64 + 20] = 90;  // a ridge
        for (std::size_t x = 40; x < 64; ++x) heights[z * 64 + x] = 10;
    }
    // From column 40 on the water is 20 deep. The ridge stands 40 above its neighbours, twice the
    // slope set for the plane below.
    setTerrain(world.terrain, heights, 64, 64, 30);
    sky.type("plane").landMaxSlope = 20;

    UnitType& factory = sky.type("factory");
    factory.maxVelocity = Fixed();
    factory.footprintX = factory.footprintZ = 3;
    factory.yardMap = "oooyyyyyy";
    sky.add(factory, 30 * 16 + 8, 30 * 16 + 8);  // cells 29 to 31
    sky.add(sky.type("tank"), 35 * 16 + 8, 35 * 16 + 8);
    sky.flyer(10, 50);
    const Unit& plane = sky.flyer(5, 5);
    sky.run(1);
    world.sight.exploredPlane.assign(32 * 32, 1);

    // The whole footprint counts, not just the first cell: 19 fails for the ridge in column 20,
    // and 62 because it reaches column 63. Yard cells marked y are refused as well, although they
    // are open.
    const struct {
        const char* place;
        std::int32_t x, z;  // first cell
        bool free;
    } cases[] = {
        {"plain ground", 25, 25, true},     {"under itself", 5, 5, true},
        {"the open yard", 30, 31, false},   {"beside the factory", 32, 31, true},
        {"on a tank", 34, 34, false},       {"under another flyer", 11, 51, false},
        {"the ridge", 19, 10, false},       {"water", 50, 10, false},
        {"the last column", 62, 10, false}, {"beyond the map", -1, 10, false},
    };
    const auto isFree = [&](std::int32_t x, std::int32_t z) {
        return air_grid::flightLandingFree(world, plane, Fixed::fromInt(x * 16 + 16),
                                           Fixed::fromInt(z * 16 + 16));
    };
    for (const auto& c : cases) EXPECT_EQ(isFree(c.x, c.z), c.free) << c.place;

    world.sight.exploredPlane.assign(32 * 32, 0);
    EXPECT_TRUE(isFree(50, 10)) << "its player has never seen the water there";
}

}  // namespace
}  // namespace vh::sim
