/*
 * Checks how the borders between sectors are read, first as portals between regions and then as
 * openings, narrow places that keep an id. Openings along one corridor are joined to a passage.
 * The lists are worked out when asked for, so each test changes the ground and simply asks again.
 * Ids are given in the order of discovery, which is why the order of the questions matters to the
 * expected numbers.
 */
#include "sim/navigator/ground/openings.h"

#include "sim/navigator/grid/sectors.h"
#include "tests/sim/navigator/ground/still_ground.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <vector>

namespace vh::sim::nav {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The map has 5 x 5 sectors, of which the last in each row and column are cut short.
struct Sectors : testing::Test, test::StillGround {
    // Four sectors of 32 cells and one of 12 make 140, so sector 5 lies just south of sector 0.
    Sectors() : StillGround(140) {}

    std::vector<std::int32_t> openingsOf(std::int32_t sector, std::uint8_t axis, int size = 2) {
        std::vector<std::int32_t> ids;
        for (const SideOpening& each : sideOpenings(nav.openings, planeOf(walker(size)), sector, axis, work))
            ids.push_back(each.opening);
        return ids;
    }

    std::uint64_t work = 0;
};

TEST_F(Sectors, PortalsJoinTheRegionsOnBothSidesOfABorder) {
    // Row 10 cuts sector 0 into two regions, and the cell at {32, 20} shuts one row on the far
    // side. The border falls into rows 0 to 9, 11 to 19 and 21 to 31, of lengths 10, 9 and 11.
    close({0, 10, 32, 1});
    close({32, 20, 1, 1});
    Plane& plane = planeOf(walker(1));
    const auto portals = [&](std::int32_t sector, std::uint8_t axis) {
        const auto list = hier::side(plane, sector, axis, work);
        return std::vector(list.begin(), list.end());
    };
    EXPECT_THAT(portals(0, hier::eastSide), ElementsAre(hier::Portal{0, 1, 0, 0, hier::eastSide, 0, 10},
                                                        hier::Portal{0, 1, 1, 0, hier::eastSide, 11, 9},
                                                        hier::Portal{0, 1, 1, 0, hier::eastSide, 21, 11}));
    EXPECT_THAT(portals(4, hier::southSide), ElementsAre(hier::Portal{4, 9, 0, 0, hier::southSide, 128, 11}));
    EXPECT_THAT(portals(4, hier::eastSide), IsEmpty());

    work = 0;
    portals(0, hier::eastSide);
    EXPECT_EQ(work, 0U) << "nothing has changed";
}

TEST_F(Sectors, AGapOnTheCornerOfTwoSectorsIsOneOpeningForAllSizes) {
    EXPECT_THAT(openingsOf(0, hier::eastSide), IsEmpty()) << "open ground";
    close({30, 0, 4, 140});
    // Rows 29 to 34 stay open, across the corner at row 32, so sectors 0 and 5 both see a part of
    // the gap.
    clear({30, 29, 4, 6});

    for (const std::int32_t sector : {0, 5})
        for (const int size : {1, 2, 3})
            EXPECT_THAT(openingsOf(sector, hier::eastSide, size), ElementsAre(0));
    Opening& gap = nav.openings[0];
    EXPECT_THAT((std::vector{gap.line, gap.lo, gap.hi, gap.width}), ElementsAre(31, 29, 34, 6));
    // The strip is measured only on demand. It covers columns 30 to 33, the thickness of the wall.
    ensureStrip(nav.openings, 0, planeOf(walker(2)));
    EXPECT_THAT((std::vector{gap.stripFirst, gap.stripLast}), ElementsAre(30, 33));

    close({30, 29, 4, 1});
    EXPECT_THAT(openingsOf(0, hier::eastSide), ElementsAre(1)) << "a narrower gap is another opening";
}

TEST_F(Sectors, TheOpeningsOfOneCorridorAreOnePassageUntilARoomIsCutIntoIt) {
    close({0, 20, 140, 90});
    // Two corridors cross the borders after rows 31, 63 and 95, which gives six openings but only
    // two passages.
    clear({10, 20, 4, 90});
    clear({20, 20, 4, 90});
    const auto passages = [&] {
        std::vector<std::int32_t> found;
        for (const std::int32_t sector : {0, 5, 10})
            for (const std::int32_t id : openingsOf(sector, hier::southSide))
                found.push_back(passageOf(nav.openings, id, planeOf(walker(2))));
        return found;
    };
    EXPECT_THAT(passages(), ElementsAre(0, 1, 0, 1, 0, 1));
    EXPECT_EQ(nav.openings[0].stripFirst, 20);
    EXPECT_EQ(nav.openings[0].stripLast, 109);

    // The room touches the first corridor between rows 31 and 63. The opening above it keeps
    // passage 0, the two below become passage 2, and the second corridor stays 1.
    clear({7, 45, 3, 5});
    EXPECT_THAT(passages(), ElementsAre(0, 1, 2, 1, 2, 1));
}

}  // namespace
}  // namespace vh::sim::nav
