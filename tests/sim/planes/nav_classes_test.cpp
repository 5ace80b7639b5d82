/*
 * Follows which cells belong to a unit's region before and after the features of the map are laid.
 * Laying them closes the rim and, on a lava world, the channel across the map, and the region has
 * to shrink with them. The open cells of two navigation grids are also held against the obstacle
 * grades, so that no grid offers ground with a grade of 0.
 */
#include "sim/planes/nav_classes.h"

#include "sim/planes/features.h"
#include "sim/planes/footing.h"
#include "sim/planes/reachable.h"
#include "sim/planes/terrain.h"
#include "tests/support/flat_world.h"

#include <cstddef>
#include <cstdint>
#include <gtest/gtest.h>
#include <vector>

namespace vh::sim {
namespace {

// What a unit takes for its part of the map must be ground on which it can really stand: the picture of the
// map hides the rim, and lava burns.
TEST(NavClasses, RegionsEndWhereTheMapClosesTheGround) {
    constexpr std::int32_t side = 64;
    for (const bool isLavaWorld : {false, true}) {
        test::FlatWorld flat(1, side);
        std::vector<std::uint8_t> heights(side * side, 50);
        // Rows 20 to 23 lie 2 below the sea level of 12, a ford over the whole width between the
        // north and the unit in row 32.
        for (std::size_t cell = 20 * side; cell < 24 * side; ++cell) heights[cell] = 10;
        setTerrain(flat.world.terrain, heights, side, side, 12);
        flat.type("tank").maxSlope = flat.type("tank").maxWaterSlope = 255;
        flat.type("tank").footprintX = flat.type("tank").footprintZ = 2;
        buildNavClasses(flat.world.terrain, flat.types);
        const UnitType& tank = flat.type("tank");
        const Unit& unit = flat.add(tank, 512, 512);
        ASSERT_TRUE(Reachable(flat.world, unit).has({30, 60}));

        flat.world.rules.lavaWorld = isLavaWorld;
        features::setMapPlacementFeatures(flat.world, std::vector(heights.size(), cell_code::empty), {}, {},
                                          {});
        const Terrain& terrain = flat.world.terrain;
        // The cast gives both entries one type; with a bare nullptr beside &tank the list would
        // not compile.
        for (const UnitType* const type : {&tank, static_cast<const UnitType*>(nullptr)})
            for (std::int32_t z = 0; z + 1 < side; ++z)
                for (std::int32_t x = 0; x + 1 < side; ++x)
                    if (const NavGrid& grid = navFor(terrain, type); grid.open({x, z})) {
                        EXPECT_TRUE(obstacleGrade(terrain, grid.indexOf({x, z})) != 0) << x << ", " << z;
                    }
        const Reachable reachable(flat.world, unit);
        // Row 60 was in reach before the features were laid and now falls to the rim. Row 10 lies
        // beyond the ford, so it drops out on the lava world alone.
        EXPECT_TRUE(reachable.has({30, 50}));
        EXPECT_FALSE(reachable.has({30, 60}));
        EXPECT_EQ(reachable.has({30, 10}), !isLavaWorld);
    }
}

}  // namespace
}  // namespace vh::sim
