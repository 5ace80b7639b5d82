/*
 * Checks what is derived from a map's heights and codes: slopes, depths, roads, sight heights and
 * the grids that tell where a body fits. Further tests cover the grids that types with equal
 * limits share, the search for a path between two places and the rule that the pathfinding mode
 * stays fixed in a running match. The maps are tiny, so that each expected value follows from a
 * few heights. A terrain has to be set before the grids for its types are built, and a changed
 * block overlay must be reported to the grid.
 */
#include "sim/planes/terrain.h"

#include "sim/orders/pathfinding_mode.h"
#include "sim/planes/nav_classes.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>
#include <memory>
#include <stdexcept>

namespace vh::sim {
namespace {

std::vector<int> listed(const auto& plane) { return {plane.begin(), plane.end()}; }

TEST(Terrain, DerivesItsPlanes) {
    const std::vector<std::uint8_t> heights = {10, 10, 10, 10,  //
                                               10, 90, 10, 10,  //
                                               10, 10, 10, 30};
    std::vector<std::uint16_t> codes(12, cell_code::empty);
    codes[3] = cell_code::road;
    codes[4] = cell_code::blocker;
    codes[5] = 7;  // a feature
    Terrain terrain;
    setTerrain(terrain, heights, 4, 3, 25, codes);

    // A slope is the span of heights over a cell and its eight neighbours, as far as they are on
    // the map: cell 2 touches the hill and gets 90 - 10 = 80, cell 7 gets 30 - 10 = 20.
    EXPECT_EQ(listed(terrain.slopePlane), (std::vector<int>{80, 80, 80, 0, 80, 80, 80, 20, 80, 80, 80, 20}));
    // Depth is the sea level of 25 less the height, 15 for most cells, and stops at 0 where the
    // ground stands out.
    EXPECT_EQ(listed(terrain.depthPlane), (std::vector<int>{15, 15, 15, 15, 15, 0, 15, 15, 15, 15, 15, 0}));
    EXPECT_EQ(terrain.cellHeights[0].highest, 90) << "the hill is the corner of four cells";
    EXPECT_EQ(terrain.cellHeights[2].highest, 10);
    EXPECT_EQ(terrain.cellHeights[11].lowest, 30) << "beyond the border the last corner goes on";
    EXPECT_EQ(listed(terrain.roadCells), (std::vector<int>{0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0}));
    EXPECT_EQ(listed(terrain.blockOverlay), (std::vector<int>{0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0}));

    EXPECT_FALSE(terrain.landNav.fits({0, 0}, 1)) << "too steep";
    EXPECT_FALSE(terrain.landNav.fits({0, 1}, 1));
    // Its slope in the plane above is 80, yet its own four corners are all 10 high, and those
    // decide here.
    EXPECT_TRUE(terrain.landNav.fits({2, 0}, 1));
    EXPECT_TRUE(terrain.seaNav.fits({2, 0}, 1));
    EXPECT_FALSE(terrain.seaNav.fits({3, 2}, 1)) << "dry";
    // The corners span 10 to 30, but only 5 of that rises above the sea.
    EXPECT_TRUE(terrain.surfaceNav.fits({2, 1}, 1)) << "the sea is level";

    // The next map has no roads, whatever the codes of a map of another size say.
    setTerrain(terrain, std::vector<std::uint8_t>(4, 10), 2, 2, 0, codes);
    EXPECT_TRUE(terrain.roadCells.empty());
    EXPECT_TRUE(terrain.landNav.fits({1, 1}, 2));
    setTerrain(terrain, {}, 0, 0, 0);
    EXPECT_TRUE(terrain.landNav.empty());
    EXPECT_THROW(setTerrain(terrain, {}, 2049, 1, 0), std::runtime_error);
    // Twelve heights cannot fill 4 x 4 cells.
    EXPECT_THROW(setTerrain(terrain, heights, 4, 4, 0), std::runtime_error);
}

TEST(Terrain, SamplesTheGroundBetweenCorners) {
    Terrain terrain;
    setTerrain(terrain, std::vector<std::uint8_t>{0, 16, 32, 8, 24, 40, 0, 0, 0}, 3, 3, 0);
    const auto at = [&](double x, double z) {
        return groundHeightAt(terrain, Fixed::fromDouble(x * 65536), Fixed::fromDouble(z * 65536));
    };
    EXPECT_EQ(at(4.9, 0), 4) << "whole units only";
    // A quarter of the way along x gives 20 in the north and 28 in the south, and half way between
    // them is 24.
    EXPECT_EQ(at(20, 8), 24);
    // Counts as 31, 31. Along x the northern edge gives 24 + 15 = 39, and 39 * 15 / 16 cut to 36
    // leaves 3, where the exact value is nearer to 2.4.
    EXPECT_EQ(at(31.9, 31.9), 3);
    EXPECT_EQ(at(32, 0), -1) << "the last column has no further corner";
    // Has to round down to -1; cut towards zero it would land on the map and give 0.
    EXPECT_EQ(at(-0.1, 0), -1);
}

TEST(Terrain, SeesHillsWhereTheyAppear) {
    std::vector<std::uint8_t> heights(64, 10);
    heights[4 * 8 + 4] = 180;  // appears three cells further north
    const SharedArray<std::uint16_t> plane = sightHeightsOf(heights, 8, 8, 5);
    // The low byte tells how high a place is seen, the high byte how much it hides.
    const auto cell = [&](int seen, int hides) { return seen | hides << 8; };
    // One entry stands for two by two cells. The hill is a corner of the cells in columns 3 and 4,
    // so it shows in the second and third entry of its row.
    EXPECT_EQ(listed(plane), (std::vector<int>{cell(8, 6), cell(8, 6), cell(8, 6), cell(8, 6),        //
                                               cell(9, 8), cell(122, 64), cell(122, 64), cell(9, 8),  //
                                               cell(9, 8), cell(9, 8), cell(9, 8), cell(9, 8),        //
                                               cell(9, 9), cell(9, 9), cell(9, 9), cell(9, 9)}));
}

TEST(Terrain, CopiesLookAtTheirOwnPlanes) {
    auto first = std::make_unique<Terrain>();
    std::vector<std::uint16_t> codes(16, cell_code::empty);
    codes[15] = cell_code::road;
    setTerrain(*first, std::vector<std::uint8_t>(16, 10), 4, 4, 0, codes);
    Terrain second = *first;
    // Index 5 is cell (1, 1) on a map 4 wide. The grid has to be told after the overlay is
    // written, or it would go on with what it knew.
    second.blockOverlay[5] = 1;
    second.landNav.overlayChanged({1, 1, 1, 1});
    EXPECT_FALSE(second.landNav.fits({1, 1}, 2));
    EXPECT_TRUE(first->landNav.fits({1, 1}, 2));

    Terrain third;
    third = std::move(second);
    // With the first terrain gone, a grid that still pointed into it would read freed memory. The
    // road in the codes makes sure that there is a road plane to point to.
    first.reset();
    EXPECT_EQ(third.landNav.blockOverlay, &third.blockOverlay);
    EXPECT_EQ(third.landNav.roadCells, &third.roadCells);
    EXPECT_FALSE(third.landNav.fits({1, 1}, 1));
}

struct Classes {
    std::map<std::string, UnitType> types;
    Terrain terrain;

    // The reference stays good while more types are added, as a std::map does not move its
    // entries. Limits must be set before `build`.
    UnitType& add(const char* name, MoveKind kind) {
        UnitType& type = types[name];
        type.name = name;
        type.moveKind = kind;
        type.maxVelocity = Fixed::fromInt(1);
        return type;
    }
    void build() {
        std::uint16_t index = 0;
        // Indices follow the order of the names, not the order of the calls to `add`.
        for (auto& [name, type] : types) type.index = index++;
        buildNavClasses(terrain, types);
    }
};

TEST(NavClasses, ShareAGridBetweenEqualLimits) {
    Classes c;
    c.add("boat", MoveKind::Naval);
    c.add("diver", MoveKind::Naval).minWaterDepth = 30;
    c.add("plane", MoveKind::Ground).canFly = true;
    c.add("tank", MoveKind::Ground);
    c.add("truck", MoveKind::Ground).badSlope = 10;
    c.add("van", MoveKind::Ground);
    // Deeper from west to east.
    std::vector<std::uint8_t> heights(64);
    for (std::size_t i = 0; i < 64; ++i) heights[i] = static_cast<std::uint8_t>(70 - i % 8 * 10);
    setTerrain(c.terrain, heights, 8, 8, 50);
    c.build();

    const auto grid = [&](const char* name) { return &navFor(c.terrain, &c.types.at(name)); };
    // Boat, diver and truck have one each, tank and van share the fourth, and the plane needs
    // none.
    EXPECT_EQ(c.terrain.classNavs.size(), 4u);
    EXPECT_EQ(grid("tank"), grid("van"));
    EXPECT_NE(grid("tank"), grid("truck"));
    EXPECT_EQ(grid("plane"), &c.terrain.landNav);
    EXPECT_EQ(&navFor(c.terrain, nullptr), &c.terrain.landNav);
    EXPECT_EQ(navClassIndex(c.terrain, c.types.at("plane")), -1);

    UnitType stranger = c.types.at("truck");
    // An index that belongs to no known type forces a look at the limits themselves. They match
    // the truck's until the slope is changed, and then the general land grid has to do.
    stranger.index = 999;
    EXPECT_EQ(&navFor(c.terrain, &stranger), grid("truck"));
    stranger.maxSlope = 31;
    EXPECT_EQ(&navFor(c.terrain, &stranger), &c.terrain.landNav);

    // The shallowest corner counts: 10 deep at x = 3, 20 at x = 4 and 30 at x = 5, which is just
    // what the diver needs.
    EXPECT_FALSE(grid("boat")->fits({3, 3}, 1));
    EXPECT_TRUE(grid("boat")->fits({4, 3}, 1)) << "13 deep is enough when the type says nothing";
    EXPECT_FALSE(grid("diver")->fits({4, 3}, 1));
    EXPECT_TRUE(grid("diver")->fits({5, 3}, 1));
}

TEST(NavClasses, CountChangesFromTheStart) {
    Classes c;
    c.add("tank", MoveKind::Ground);
    c.add("truck", MoveKind::Ground).badSlope = 10;
    setTerrain(c.terrain, std::vector<std::uint8_t>(64, 50), 8, 8, 0);
    c.build();
    const NavGrid& early = navFor(c.terrain, &c.types["tank"]);
    c.terrain.blockOverlay[9] = 1;
    c.terrain.landNav.overlayChanged({1, 1, 1, 1}, 3);
    // Only the tank's grid hears of the change. The truck's, first asked for afterwards, must show
    // the same revision and the blocked cell all the same.
    c.terrain.classNavs[0].grid.overlayChanged({1, 1, 1, 1}, 3);
    const NavGrid& late = navFor(c.terrain, &c.types["truck"]);
    EXPECT_EQ(early.revision, late.revision) << "whoever asked first must not show in a digest";
    EXPECT_FALSE(late.fits({1, 1}, 1));
}

TEST(NavClasses, RefuseAModWithTooMany) {
    Classes c;
    // Each type gets a slope limit of its own, so no two of them can share a grid.
    for (int i = 0; i < 300; ++i) c.add(std::to_string(i).c_str(), MoveKind::Ground).maxSlope = i;
    setTerrain(c.terrain, std::vector<std::uint8_t>(4, 50), 2, 2, 0);
    EXPECT_THROW(c.build(), std::runtime_error);
}

TEST(NavClasses, JudgeOneCellByTheTypesOwnLimits) {
    Classes c;
    UnitType& tank = c.add("tank", MoveKind::Ground);
    tank.maxSlope = 20;
    tank.maxWaterDepth = 5;
    UnitType& boat = c.add("boat", MoveKind::Naval);
    boat.maxSlope = boat.maxWaterSlope = 255;
    boat.minWaterDepth = 5;
    std::vector<std::uint8_t> heights(100, 50);
    heights[0] = 70;
    heights[9] = 71;
    heights[99] = 44;
    setTerrain(c.terrain, heights, 10, 10, 50);
    c.build();
    // The corner at (0, 0) is 70 - 50 = 20 above its surroundings and the one at (9, 0) is 21, on
    // either side of the tank's limit of 20. The pit at (9, 9) is 50 - 44 = 6 deep, too much for
    // the tank's 5 and enough for the boat's.
    const struct {
        const UnitType* type;
        Cell cell;
        bool passable;
    } cases[] = {{&tank, {1, 1}, true},   // as steep as it can take
                 {&tank, {8, 1}, false},  // steeper
                 {&tank, {5, 5}, true},   // at the shore
                 {&tank, {9, 9}, false},  // deeper than it can wade
                 {&boat, {9, 9}, true},   //
                 {&boat, {5, 5}, false},  //
                 {nullptr, {1, 1}, true}, {&tank, {10, 0}, false}, {&tank, {0, -1}, false}};
    for (const auto& each : cases) {
        EXPECT_EQ(passable(c.terrain, each.type, each.cell), each.passable)
            << each.cell.x << ", " << each.cell.z;
    }
}

TEST(PathExists, FromWhereTheBodyFitsNext) {
    Classes c;
    UnitType& small = c.add("small", MoveKind::Ground);
    UnitType& large = c.add("large", MoveKind::Ground);
    large.footprintX = 2;
    large.footprintZ = 3;
    // Two halves behind a wall with a gap of two cells, and a lake in the middle of the eastern one.
    std::vector<std::uint16_t> codes(80 * 40, cell_code::empty);
    for (std::size_t z = 0; z < 40; ++z) {
        // The large body is three cells high and cannot pass a gap of two, so it reaches only
        // goals west of column 30, such as x = 400 in column 25.
        if (z != 20 && z != 21) codes[z * 80 + 30] = cell_code::blocker;
    }
    std::vector<std::uint8_t> heights(80 * 40, 50);
    for (std::size_t z = 5; z < 35; ++z) std::fill_n(&heights[z * 80 + 45], 30, std::uint8_t{0});
    setTerrain(c.terrain, heights, 80, 40, 40, codes);
    c.build();

    EXPECT_TRUE(pathExists(c.terrain, &small, 100, 100, 600, 600));
    EXPECT_FALSE(pathExists(c.terrain, &large, 100, 100, 600, 600));
    EXPECT_TRUE(pathExists(c.terrain, &large, 100, 100, 400, 600));
    EXPECT_TRUE(pathExists(c.terrain, &small, 100, 100, 60 * 16, 20 * 16)) << "the shore is 15 cells away";
    // Both ends lie far outside the map, and a path is still found.
    EXPECT_TRUE(pathExists(c.terrain, nullptr, -500, 100, 99999, 100));
    setTerrain(c.terrain, std::vector<std::uint8_t>(80 * 40, 0), 80, 40, 40);
    EXPECT_FALSE(pathExists(c.terrain, nullptr, 100, 100, 120, 100)) << "water everywhere";
}

TEST(PathfindingMode, IsFixedOnceTheMatchRuns) {
    test::FlatWorld flat;
    setPathfindingMode(flat.world, PathfindingMode::Rirozo);
    EXPECT_THROW(setPathfindingMode(flat.world, PathfindingMode{6}), std::invalid_argument);
    flat.run(1);
    // Setting the mode that already holds is allowed during a match; only a different one throws,
    // and it leaves the rules untouched.
    setPathfindingMode(flat.world, PathfindingMode::Rirozo);
    EXPECT_THROW(setPathfindingMode(flat.world, PathfindingMode::Retail), std::logic_error);
    EXPECT_EQ(flat.world.rules.pathfindingMode, PathfindingMode::Rirozo);
}

}  // namespace
}  // namespace vh::sim
