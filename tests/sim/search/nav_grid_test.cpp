/*
 * Checks which cells a body may enter, what blocks a straight line, and which parts of the map are
 * connected. Small maps drawn as text cover the rules one by one, with expected values that can be
 * counted off the drawing. A long random run then changes buildings thousands of times and
 * compares the regions kept up to date with those of a copied grid and, now and then, with a plain
 * flood fill written out below.
 */
#include "sim/search/nav_grid.h"

#include "sim/planes/footprint.h"

#include <gtest/gtest.h>
#include <map>
#include <random>
#include <string>

namespace vh::sim {
namespace {

// Limits so wide that the flat ground of the scenes is open throughout, which leaves buildings as
// the one thing that closes a cell.
constexpr NavLimits anywhere{255, 255, 10000, -10000};

// Flat ground on which '#' is covered by a building.
struct Scene {
    PackedWhenKept<std::uint8_t> overlay;
    NavGrid grid;

    explicit Scene(const std::vector<std::string>& rows) {
        const auto width = rows[0].size(), height = rows.size();
        for (const std::string& row : rows) {
            for (const char letter : row) covered.push_back(letter == '#');
        }
        overlay.assign(width * height, 0);
        std::copy(covered.begin(), covered.end(), overlay.begin());
        grid = NavGrid(std::vector<HeightRange>(width * height, {50, 50}), static_cast<std::int32_t>(width),
                       static_cast<std::int32_t>(height), 0, anywhere);
        // Set after the assignment, which would overwrite it. The grid reads the overlay through
        // this pointer, so a Scene must not be copied or moved while its grid is used.
        grid.blockOverlay = &overlay;
    }

    std::vector<std::uint8_t> covered;
};

// The sea stands at 40. For a slope limit of 30, a rise of 15 is still good ground and 16 is bad.
// The lowest corner decides whether it is too deep, 40 - 19 = 21 against 20, and the highest
// whether a ship floats, 40 - 28 = 12 against 13. The last row must not overflow when depths are
// compared with the extreme limits.
TEST(NavGrid, JudgesTheGroundByItsLimits) {
    const struct {
        const char* what;
        HeightRange corners;
        NavLimits limits;
        bool passable;
        int bad;
    } cases[] = {
        {"flat", {50, 50}, {30, 30, 20, -10000}, true, 0},
        {"half the slope limit", {50, 65}, {30, 30, 20, -10000}, true, 0},
        {"more than half", {50, 66}, {30, 30, 20, -10000}, true, 1},
        {"the slope limit", {50, 80}, {30, 30, 20, -10000}, true, 1},
        {"too steep", {50, 81}, {30, 30, 20, -10000}, false, 0},
        {"a soft limit above the hard one", {50, 90}, {30, 30, 20, -10000, 40}, true, 0},
        {"as deep as allowed", {20, 20}, {30, 30, 20, -10000}, true, 0},
        {"too deep", {19, 20}, {30, 30, 20, -10000}, false, 0},
        {"steeper under water", {39, 80}, {30, 255, 20, -10000}, true, 0},
        {"too shallow for a ship", {20, 28}, {255, 255, 10000, 13}, false, 0},
        {"deep enough for a ship", {20, 27}, {255, 255, 10000, 13}, true, 0},
        {"deeper than it likes", {25, 25}, {30, 30, 20, -10000, -1, -1, 10}, true, 3},
        {"limits beyond all numbers", {50, 50}, {30, 30, INT32_MIN, INT32_MAX}, false, 0},
    };
    for (const auto& c : cases) {
        const NavGrid grid({&c.corners, 1}, 1, 1, 40, c.limits);
        EXPECT_EQ(grid.passable(0), c.passable) << c.what;
        EXPECT_EQ(grid.badTerrain(0), c.bad) << c.what;
    }
}

// A body of size n begins n / 2 cells before its middle. Size 2 at (1, 1) covers cells 0 and 1,
// size 3 covers 0 to 2. That is why size 2 does not fit at (0, 1) but does at (7, 2), against the
// eastern border.
TEST(NavGrid, FitsBodiesAroundTheirMiddleCell) {
    const Scene scene({"........",  //
                       "........",  //
                       "........",  //
                       "......#.",  //
                       "........"});
    const struct {
        Cell middle;
        std::int32_t size;
        bool fits;
    } cases[] = {{{0, 0}, 1, true},  {{6, 3}, 1, false},  {{0, 1}, 2, false}, {{1, 1}, 2, true},
                 {{6, 3}, 2, false}, {{7, 3}, 2, false},  {{7, 4}, 2, false}, {{7, 2}, 2, true},
                 {{1, 1}, 3, true},  {{0, 1}, 3, false},  {{7, 1}, 3, false}, {{4, 3}, 3, true},
                 {{5, 3}, 3, false}, {{-1, 0}, 1, false}, {{8, 0}, 1, false}, {{4, 4}, 16, false}};
    for (const auto& c : cases) {
        EXPECT_EQ(scene.grid.fits(c.middle, c.size), c.fits)
            << c.middle.x << ", " << c.middle.z << ": " << c.size;
    }
}

TEST(NavGrid, LooksAlongStraightLines) {
    Scene scene({"......",  //
                 "...#..",  //
                 "......"});
    const NavGrid& grid = scene.grid;
    // Points are in map units, 16 to a cell. The line runs through the middle of row 1 from cell 0
    // to cell 5, and the building is in cell 3. The last two numbers leave out cells near the
    // start and near the end.
    EXPECT_FALSE(grid.losBetween(8, 24, 88, 24, 0, 0));
    EXPECT_TRUE(grid.losBetween(8, 24, 88, 24, 3, 0)) << "close to the start nothing counts";
    EXPECT_TRUE(grid.losBetween(8, 24, 88, 24, 0, 2));
    EXPECT_TRUE(grid.losBetween(50, 24, 60, 20, 0, 0)) << "both ends in the building's cell";
    EXPECT_TRUE(grid.losBetween(8, -5, 88, 8, 0, 0)) << "a little off the map is its first cell";
    // 400 is row 25, far below a map of three rows.
    EXPECT_FALSE(grid.losBetween(8, 24, 8, 400, 0, 0));

    // Ground that is too steep hides nothing, buildings do.
    std::vector<HeightRange> cliff(18, {50, 50});
    // Index 8 is cell (2, 1), on the line between the two points.
    cliff[8] = {50, 200};
    NavGrid steep(cliff, 6, 3, 0, {30, 30, 20, -10000});
    EXPECT_FALSE(steep.losBetween(8, 24, 88, 24, 0, 0));
    EXPECT_TRUE(steep.obstacleLosBetween(8, 24, 88, 24, 0, 0));
    steep.blockOverlay = &scene.overlay;
    EXPECT_FALSE(steep.obstacleLosBetween(8, 24, 88, 24, 0, 0));
    // A grid without cells has nothing that could block.
    EXPECT_TRUE(NavGrid().losBetween(0, 0, 900, 900, 0, 0));
}

TEST(NavGrid, BlocksItsOwnGround) {
    std::vector<HeightRange> heights(36, {50, 50});
    // Index 14 is cell (2, 2), too steep for the limits given here.
    heights[14] = {50, 200};
    NavGrid grid(heights, 6, 6, 0, {30, 30, 20, -10000});
    EXPECT_FALSE(grid.open({2, 2}));
    grid.block({1, 1, 2, 2}, true);
    EXPECT_FALSE(grid.fits({2, 1}, 1));
    // The copy must keep its own ground: freeing the whole map in grid leaves it as it was.
    const NavGrid before = grid;
    grid.block({-3, -3, 99, 99}, false);
    EXPECT_TRUE(grid.fits({3, 3}, 6)) << "what is freed is passable, whatever the ground";
    EXPECT_FALSE(before.open({1, 1}));
    EXPECT_EQ(grid.revision, 3u);
}

TEST(NavGrid, ClosesWhatAYardMapCloses) {
    UnitType factory;
    // The six letters are read row by row, three to a row. C and y leave their cells open in the
    // picture below, the others close them.
    factory.footprintX = 3;
    factory.footprintZ = 2;
    factory.yardMap = "oCGyfw";
    Scene scene({".....", ".....", "....."});
    NavGrid& grid = scene.grid;
    const auto closed = [&] {
        std::string cells;
        for (Cell cell{0, 0}; cell.z < 3; ++cell.z) {
            for (cell.x = 0; cell.x < 5; ++cell.x) cells += grid.open(cell) ? '.' : '#';
        }
        return cells;
    };
    const auto block = [&](int x, int z, bool blocked) {
        eachClosedRect(factory, footprintOf(factory, Fixed::fromInt(x), Fixed::fromInt(z)),
                       [&](const CellRect& cells) { grid.block(cells, blocked); });
    };
    // The middle of a 3 x 2 footprint lies in the middle of a cell on x and on a border between two on z.
    block(40, 32, true);
    EXPECT_EQ(closed(),
              "....."
              ".#.#."
              "..##.");
    // Has to run while the yard map is still the same, so that exactly the cells closed before are
    // opened again.
    block(40, 32, false);
    factory.yardMap.clear();
    // Without a yard map the whole footprint closes. Around x = 8 it covers cells -1 to 1, and the
    // part off the map is dropped.
    block(8, 16, true);
    EXPECT_EQ(closed(),
              "##..."
              "##..."
              ".....");
}

// Regions are counted from 0 in rows from the top: 0 is the large one, 1 the block at the left of
// row 6, 2 the single cell (4, 6) and 3 the lower right corner. A cell where a body of that size
// does not fit belongs to none and gives -1.
TEST(CompGrid, KeepsApartWhatABodyCannotCross) {
    const Scene scene({"....#....",  //
                       "....#....",  //
                       ".........",  //
                       ".........",  //
                       "....#....",  //
                       "#####....",  //
                       "...#.####",  //
                       "...#####.",  //
                       "...####.."});
    const auto at = [&](std::int32_t size, Cell cell) {
        return scene.grid.components(size).componentAt(cell);
    };
    EXPECT_EQ(at(1, {0, 0}), at(1, {8, 0}));
    EXPECT_NE(at(1, {0, 6}), at(1, {0, 0}));
    EXPECT_NE(at(1, {4, 6}), at(1, {5, 5})) << "they meet only at a corner";
    EXPECT_EQ(at(1, {4, 0}), -1);
    EXPECT_EQ(at(2, {1, 1}), at(2, {8, 1})) << "the gap is two cells wide";
    EXPECT_NE(at(3, {1, 1}), at(3, {7, 1}));
    EXPECT_EQ(at(3, {4, 2}), -1);
    EXPECT_EQ(at(1, {-1, 0}), -1);
    EXPECT_EQ(at(1, {0, 9}), -1);

    const CompGrid& small = scene.grid.components(1);
    // Both (2, 6) in region 1 and (4, 6) in region 2 touch this cell.
    EXPECT_EQ(small.componentNear({3, 7}), 1)
        << "on the nearest ring the northern and western cells come first";
    EXPECT_EQ(small.componentNear({31, 7}), 3) << "from the cell at the border";
    const Scene solid({"####", "####"});
    EXPECT_EQ(solid.grid.components(1).componentNear({1, 1}), -1);
}

// Regions found the plain way, cell by cell, from the rule itself.
std::vector<int> floodedRegions(const Scene& scene, std::int32_t size) {
    const NavGrid& grid = scene.grid;
    const auto fits = [&](std::int32_t x, std::int32_t z) {
        for (std::int32_t dz = 0; dz < size; ++dz) {
            for (std::int32_t dx = 0; dx < size; ++dx) {
                if (!grid.open({x - size / 2 + dx, z - size / 2 + dz})) return false;
            }
        }
        return true;
    };
    std::vector<int> regions(static_cast<std::size_t>(grid.width * grid.height), -1);
    int found = 0;
    std::vector<Cell> stack;
    const auto visit = [&](std::int32_t x, std::int32_t z) {
        // The fit is tested first because it rules out cells off the map, which have no index. A
        // cell gets its number before it is pushed, so it enters the stack only once.
        if (!fits(x, z) || regions[grid.indexOf({x, z})] >= 0) return false;
        regions[grid.indexOf({x, z})] = found;
        stack.push_back({x, z});
        return true;
    };
    for (std::int32_t z = 0; z < grid.height; ++z) {
        for (std::int32_t x = 0; x < grid.width; ++x) {
            if (!visit(x, z)) continue;
            while (!stack.empty()) {
                const Cell at = stack.back();
                stack.pop_back();
                for (int dz = -1; dz <= 1; ++dz) {
                    for (int dx = -1; dx <= 1; ++dx) {
                        // A diagonal step needs both cells beside it free, so two cells that meet
                        // at a corner stay apart. In a straight step one of the two is the cell
                        // the body already stands on.
                        if (fits(at.x + dx, at.z) && fits(at.x, at.z + dz)) visit(at.x + dx, at.z + dz);
                    }
                }
            }
            ++found;
        }
    }
    return regions;
}

// Buildings come and go, one at a time or several between two questions.
TEST(CompGrid, FollowsThousandsOfChanges) {
    // The fixed seed and a plain remainder give the same sequence on each platform, so a failing
    // change number can be reproduced.
    std::mt19937 random(5);
    const auto below = [&](int n) { return static_cast<std::int32_t>(random() % static_cast<unsigned>(n)); };
    std::vector<std::string> rows(70, std::string(153, '.'));
    for (int i = 0; i < 1800; ++i)
        rows[static_cast<std::size_t>(below(70))][static_cast<std::size_t>(below(153))] = '#';
    Scene scene(rows);
    NavGrid& grid = scene.grid;
    int regionsSeen = 0;
    for (int change = 0; change < 2500; ++change) {
        const bool wall = below(4) == 0;
        // May jut out over the border on purpose. The loops below cut it to the map, while
        // overlayChanged() gets it uncut.
        const CellRect rect{below(160) - 4, below(76) - 4, wall ? 1 + below(40) : 1 + below(5), 1 + below(5)};
        const bool covers = below(5) < 2;
        for (std::int32_t z = std::max(rect.z, 0); z < std::min(rect.z + rect.height, grid.height); ++z) {
            for (std::int32_t x = std::max(rect.x, 0); x < std::min(rect.x + rect.width, grid.width); ++x) {
                scene.overlay[grid.indexOf({x, z})] = covers;
            }
        }
        grid.overlayChanged(rect);
        // Each size is asked about in only one change out of three, so some fall several changes
        // behind and must catch up correctly.
        for (std::int32_t size = 1; size <= 4; ++size) {
            if (below(3) == 0) grid.components(size);
        }

        const NavGrid copy = grid;
        const std::int32_t size = 1 + below(4);
        const CompGrid &followed = grid.components(size), &fresh = copy.components(size);
        // The flood fill is slow, so it runs on every fiftieth change only.
        const std::vector<int> plain = change % 50 ? std::vector<int>() : floodedRegions(scene, size);
        std::map<int, int> numbers, backwards;
        for (Cell cell{0, 0}; cell.z < grid.height; ++cell.z) {
            for (cell.x = 0; cell.x < grid.width; ++cell.x) {
                const std::int32_t region = followed.componentAt(cell);
                regionsSeen = std::max(regionsSeen, region);
                ASSERT_EQ(region, fresh.componentAt(cell)) << "change " << change;
                ASSERT_EQ(region >= 0, grid.fits(cell, size)) << "change " << change;
                if (plain.empty()) continue;
                const int expected = plain[grid.indexOf(cell)];
                // emplace() keeps the first pairing and returns it. One map in each direction
                // proves that regions match one to one, even if they are numbered differently; a
                // single map would miss two regions merged into one.
                ASSERT_EQ(numbers.emplace(region, expected).first->second, expected) << "change " << change;
                ASSERT_EQ(backwards.emplace(expected, region).first->second, region) << "change " << change;
            }
        }
    }
    EXPECT_GT(regionsSeen, 5) << "the scene never fell apart";
}

}  // namespace
}  // namespace vh::sim
