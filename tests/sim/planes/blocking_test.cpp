/*
 * Checks that closing and opening ground cells keeps the terrain and its navigation grids in step.
 * A rectangle is clipped to the map, and a call raises the revisions by one if it alters something
 * and by nothing otherwise, so a watcher is not stirred for nothing. The cases share one map and
 * must run in this order, since a case starts from what the ones before it left closed.
 */
#include "sim/planes/blocking.h"

#include "sim/planes/nav_classes.h"
#include "sim/planes/terrain.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

TEST(Blocking, TellsEveryGridOnceForEachChange) {
    test::FlatWorld flat;
    UnitType& tank = flat.type("tank");
    World& world = flat.world;
    setTerrain(world.terrain, std::vector<std::uint8_t>(100, 50), 10, 10, 0);
    buildNavClasses(world.terrain, flat.types);
    const NavGrid &land = world.terrain.landNav, &own = navFor(world.terrain, &tank);
    EXPECT_TRUE(own.fits({5, 5}, 4));

    const struct {
        const char* what;
        CellRect cells;
        bool block;
        int changes;
    } cases[] = {{"across the border", {-2, 8, 4, 99}, true, 1},
                 {"the same again", {0, 8, 2, 2}, true, 0},
                 {"off the map", {10, 0, 5, 5}, true, 0},
                 {"of no size", {3, 3, 0, 4}, true, 0},
                 {"beyond all numbers", {5, 5, INT32_MAX, 1}, true, 1},
                 {"free ground", {0, 0, 5, 5}, false, 0},
                 {"everything", {INT32_MIN, 0, -1, 10}, false, 0},
                 {"half of it", {0, 0, 10, 9}, false, 1}};
    for (const auto& c : cases) {
        const std::uint64_t before = world.terrain.blockingRevision, landBefore = land.revision;
        blockCells(world, c.cells, c.block);
        EXPECT_EQ(world.terrain.blockingRevision - before, static_cast<std::uint64_t>(c.changes)) << c.what;
        EXPECT_EQ(land.revision - landBefore, static_cast<std::uint64_t>(c.changes)) << c.what;
    }
    // The last case opened rows 0 to 8, so of the closed cells just 0, 9 and 1, 9 are left.
    EXPECT_TRUE(own.fits({5, 5}, 4));
    EXPECT_FALSE(own.fits({1, 9}, 2));

    // Four letters of this yard close their cells, one of them for the second time.
    UnitType yard;
    yard.footprintX = 3;
    yard.footprintZ = 2;
    yard.yardMap = "oyofCw";
    blockCells(world, {3, 3, 1, 1}, true);
    const std::uint64_t before = own.revision;
    // The centre lies at 4.5 and 4 cells, so the yard of 3 by 2 starts at 3, 3, the cell closed
    // just above. Closing that one again is no change, which leaves three. The y at 4, 3 stays
    // open.
    blockFoot(world, yard, 4.5f * 16, 4 * 16, true);
    EXPECT_EQ(own.revision - before, 3u);
    EXPECT_TRUE(own.fits({4, 3}, 1));
    EXPECT_FALSE(own.fits({5, 4}, 2));
}

}  // namespace
}  // namespace vh::sim
