/*
 * Checks which groups hear of it when a single cell closes or opens near their field. A group with
 * a finished field is set up by hand, one cell is changed, and the sync passes the news on. A
 * closing asks for a refresh, while an opening stamps the group with the current tick. Both must
 * come out the same with and without the route index.
 */
#include "sim/membership/field_store.h"
#include "sim/membership/listing.h"
#include "tests/sim/navigator/ground/still_ground.h"

#include <gtest/gtest.h>

namespace vh::sim::nav {
namespace {

// A group whose field covers the cells 32 to 127 on both axes, but for the tile in the middle.
Group& addGroup(test::StillGround& ground) {
    const Plane& plane = ground.planeOf(ground.walker(1));
    Field& field = ground.nav.routes.fields.obtain(1);
    field.serial = 1;
    // The window is 96 cells wide and a tile is 1 << 5 = 32, which makes 3 x 3 tiles. Number 4 is
    // the middle one, cells 64 to 95 on both axes.
    field.initTiles(plane.width, {32, 32, 127, 127}, 5);
    field.masked = field.complete = true;
    field.tiles.edit()[4].inMask = false;

    Group& group = ground.nav.core.groups.obtain(1);
    group.id = 1;
    group.plane = plane.index;
    holdField(ground.nav.routes, group.field, field.serial);
    listGroup(ground.world, group);
    return group;
}

TEST(StaticNotices, ReachTheGroupsWhoseFieldsTheyTouch) {
    // A change one cell outside still touches: 31 borders on 32, and column 64 of the missing tile
    // borders on 63. Two cells off it does not.
    const struct {
        const char* where;
        Cell cell;
        bool touches;
    } cases[] = {{"inside", {40, 40}, true},
                 {"beside the window", {31, 40}, true},
                 {"two cells off", {129, 40}, false},
                 {"beside the corridor", {64, 80}, true},
                 {"off the corridor", {65, 80}, false}};
    for (const auto& [where, cell, touches] : cases)
        for (const bool closes : {true, false})
            for (const bool byBins : {true, false}) {
                SCOPED_TRACE(testing::Message() << where << ", closes " << closes << ", by bins " << byBins);
                test::StillGround ground(160);
                ground.nav.tuning.routeIndex = byBins;
                ground.world.clock.tick = 77;
                const CellRect changed{cell.x, cell.z, 1, 1};
                // Puts the cell in the opposite state before the group exists, so that the later
                // call is a real change.
                blockCells(ground.world, changed, !closes);
                const Group& group = addGroup(ground);

                blockCells(ground.world, changed, closes);
                syncStatic(ground.world);
                EXPECT_EQ(ground.nav.routes.refreshGroups.contains(1), touches && closes);
                EXPECT_EQ(group.serveStamp, touches && !closes ? 77 : never);
                EXPECT_EQ(ground.nav.routes.field(group.field)->staticHit, touches);
                // An opening is logged even where it touches no field.
                EXPECT_EQ(ground.nav.routes.improveLogs.empty(), closes);
            }
}

}  // namespace
}  // namespace vh::sim::nav
