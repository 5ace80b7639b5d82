/*
 * Tests whether a building or a unit may be put at a place, from the plain check through orders
 * and clearing to the way out of a factory. The fixture lays level ground, and a test adds
 * heights, features and units before it asks. Terrain, yard letters, features and bodies all have
 * a say. The plain check refuses a site with a tank on it, an order lets the player's idle units
 * step aside, and a further call lists the features to reclaim first.
 */
#include "sim/planes/placement.h"

#include "sim/planes/bodies.h"
#include "sim/planes/build_site.h"
#include "sim/planes/features.h"
#include "sim/planes/spatial.h"
#include "sim/planes/terrain.h"
#include "sim/units/unit_scripts.h"
#include "sim/world/unit_facts.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

constexpr std::int32_t cells = 64;

// The values serve as indices into featTypes, so the constructor has to list the types in this
// order.
enum FeatureKind : std::int32_t { Tree, Monument, Vent };

// Level ground at a height of 50, with the three features above. Places are given by their first cell.
struct Ground : test::FlatWorld {
    std::vector<std::uint8_t> heights = std::vector<std::uint8_t>(cells * cells, 50);

    Ground() {
        FeatType vent;
        vent.name = "vent";
        vent.geothermal = vent.indestructible = true;
        FeatType tree;
        tree.name = "tree";
        tree.blocking = tree.reclaimable = true;
        FeatType monument;
        monument.name = "monument";
        monument.blocking = true;
        monument.reclaimable = false;
        world.terrain.featTypes = {tree, monument, vent};
        lay(0);
    }
    // The terrain is built from the heights as they are now. A test that alters them has to lay
    // the ground again and put down its features after that.
    void lay(std::int32_t seaLevel) {
        setTerrain(world.terrain, heights, cells, cells, seaLevel);
        features::setMapPlacementFeatures(world, std::vector<std::uint16_t>(cells * cells, cell_code::empty),
                                          {}, {}, {});
    }
    UnitType& sized(const std::string& name, std::int32_t size) {
        UnitType& made = type(name);
        made.footprintX = made.footprintZ = size;
        return made;
    }
    // Zero velocity makes it a building. The yard is part of the name, so different yards get
    // types of their own, but one yard asked for in two sizes would resize a single shared type.
    UnitType& building(const std::string& yard, std::int32_t size = 3) {
        UnitType& made = sized("building " + yard, size);
        made.maxVelocity = Fixed();
        made.yardMap = yard;
        return made;
    }
    // Tests name places by their first cell, while the checks want the centre: cell 20 and size 3
    // give 344.
    static float centre(std::int32_t first, std::int32_t size) {
        return static_cast<float>(first * 16 + size * 8);
    }
    Unit& at(const UnitType& type, std::int32_t x, std::int32_t z, int owner = 0) {
        return add(type, centre(x, type.footprintX), centre(z, type.footprintZ), owner);
    }
    // The id is the index of the first cell, so a tree at 21, 20 gets 1301. A failure is reported
    // with EXPECT, since ASSERT needs a function that returns void.
    std::int32_t put(FeatureKind kind, std::int32_t x, std::int32_t z, std::int32_t size = 1) {
        Feature made;
        made.id = z * cells + x;
        made.x = Fixed::fromFloat(centre(x, size));
        made.z = Fixed::fromFloat(centre(z, size));
        made.footprintX = made.footprintZ = size;
        made.type = kind;
        made.blocking = world.terrain.featTypes[static_cast<std::size_t>(kind)].blocking;
        EXPECT_TRUE(features::addFeature(world, made));
        return made.id;
    }
    bool check(const UnitType& type, std::int32_t x, std::int32_t z, const SiteTerms& terms = {}) const {
        return placementCheck(world, &type, centre(x, type.footprintX), centre(z, type.footprintZ), terms);
    }
    bool order(const UnitType& type, std::int32_t x, std::int32_t z, int player, std::int32_t by = 0) const {
        return canPlaceOrder(world, &type, centre(x, type.footprintX), centre(z, type.footprintZ), player,
                             by);
    }
};

TEST(Placement, LaysFootingsOnUnevenGroundAndYardsBelowThem) {
    // In these cases no corner of a footing may lie below the highest corner of the yard. 51 at
    // the outer corner keeps to that and is left to the slope limit. 51 at the yard's own corner
    // leaves the footings around it too low, and 49 there pulls down the footing that ends at it.
    const struct {
        const char* what;
        std::int32_t corner;  // from the north-western one, on both axes
        std::uint8_t height, slopeLimit;
        bool fits;
    } cases[] = {{"a footing may rise", 0, 51, 255, true},
                 {"but not so steeply", 0, 51, 0, false},
                 {"nor sink below the yard", 0, 49, 255, false},
                 {"a yard must not rise", 1, 51, 255, false},
                 {"and shares its corners with the footing", 1, 49, 255, false}};
    for (const auto& each : cases) {
        Ground ground;
        // Row and column are equal, so the index is 65 times either: 1300 for the outer corner of
        // the footprint, 1365 for the one where the Y cell begins.
        ground.heights[static_cast<std::size_t>((20 + each.corner) * (cells + 1))] = each.height;
        ground.lay(0);
        UnitType& house = ground.building("ooooYoooo");
        house.landMaxSlope = each.slopeLimit;
        EXPECT_EQ(ground.check(house, 20, 20), each.fits) << each.what;
        EXPECT_EQ(yardTerrainFits(ground.world.terrain, &house, 344, 344), each.fits) << each.what;
    }
}

TEST(Placement, FloatsYardsWithoutFootings) {
    Ground ground;
    // The water is 10 deep from here on, which is what the limits of 10, 11 and 9 below are set
    // against.
    ground.lay(60);
    UnitType& dock = ground.building("wwww", 2);
    dock.waterline = 10;
    EXPECT_TRUE(ground.check(dock, 20, 20));
    dock.waterline = 11;
    EXPECT_FALSE(ground.check(dock, 20, 20)) << "aground";
    dock.waterline = 0;
    dock.minWaterDepth = 11;
    EXPECT_FALSE(ground.check(dock, 20, 20)) << "too shallow";

    // Boats may lie in the yard, if it is open for good.
    ground.at(ground.sized("boat", 1), 31, 30);
    // The boat lies in the second cell of the yard. Y has room for it, C does not, as it can shut,
    // and with o in place of w the Y no longer helps.
    EXPECT_TRUE(ground.check(ground.building("wYww", 2), 30, 30));
    EXPECT_FALSE(ground.check(ground.building("wCww", 2), 30, 30));
    EXPECT_FALSE(ground.check(ground.building("oYoo", 2), 30, 30));

    UnitType& house = ground.building("");
    EXPECT_TRUE(ground.check(house, 20, 20));
    house.landMaxWaterDepth = 9;
    EXPECT_FALSE(ground.check(house, 20, 20)) << "too deep";
}

TEST(Placement, KeepsOffTheBorder) {
    Ground ground;
    const UnitType &house = ground.building("ooooooooo"), &tank = ground.sized("tank", 2);
    // The house keeps one cell clear on both sides, so it may cover 1 to 62. A tank may start in
    // column 0, but its last first cell is 60 as well, although from 61 it would reach no further
    // than 62.
    const struct {
        std::int32_t x;
        bool houseFits, tankFits;
    } cases[] = {{-1, false, false}, {0, false, true},   {1, true, true},
                 {60, true, true},   {61, false, false}, {62, false, false}};
    for (const auto& each : cases) {
        EXPECT_EQ(ground.check(house, each.x, 20), each.houseFits) << each.x;
        EXPECT_EQ(ground.check(house, 20, each.x), each.houseFits) << each.x;
        EXPECT_EQ(mobilePlacement(ground.world, tank, 0, {each.x, 20}), each.tankFits) << each.x;
    }
    // Neither value fits an int32, and converting such a float is undefined in C++, so the check
    // has to turn them down before it counts in cells.
    EXPECT_FALSE(placementCheck(ground.world, &house, 1e30f, -1e30f));
}

TEST(Placement, WantsAVentForGeothermalPlantsAndKeepsOthersOffLava) {
    Ground ground;
    const UnitType &plant = ground.building("ooGo", 2), &house = ground.building("oooo", 2);
    ground.put(Vent, 20, 21);
    // G is the third letter and so the south-western cell: from 20, 20 it falls on 20, 21, where
    // the vent is.
    EXPECT_TRUE(ground.check(plant, 20, 20));
    EXPECT_FALSE(ground.check(plant, 21, 20)) << "beside the vent";

    // One point goes down to the sea level of 0. The house at 19 takes it in, the one at 21 starts
    // east of it, and between the first two checks of the house nothing but the lava rule changes.
    ground.heights[21 * cells + 20] = 0;
    ground.lay(0);
    ground.put(Vent, 20, 21);
    EXPECT_TRUE(ground.check(house, 19, 20));
    ground.world.rules.lavaWorld = true;
    EXPECT_FALSE(ground.check(house, 19, 20));
    EXPECT_TRUE(ground.check(house, 21, 20));
}

TEST(Placement, ListsTheFeaturesToClear) {
    Ground ground;
    const UnitType& house = ground.building("oooooooo.");
    // An empty list means that nothing has to be cleared, nullopt that the site cannot be cleared
    // at all.
    const auto clearable = [&](std::int32_t x, std::int32_t z) {
        return clearableForPlacement(ground.world, &house, Ground::centre(x, 3), Ground::centre(z, 3), 0);
    };
    using Ids = std::vector<std::int32_t>;
    EXPECT_EQ(clearable(20, 20), Ids());
    const std::int32_t grove = ground.put(Tree, 19, 21, 3), tree = ground.put(Tree, 21, 20);
    ground.put(Monument, 22, 22);
    EXPECT_FALSE(ground.check(house, 20, 20));
    // The grove lies under four cells of the house but is listed once, and it follows the tree
    // although it was put down first.
    EXPECT_EQ(clearable(20, 20), (Ids{tree, grove})) << "the monument stands where the house is open";
    // Moved by one cell, the house has the monument under its middle, and that cannot be
    // reclaimed.
    EXPECT_EQ(clearable(21, 21), std::nullopt);

    // What fades away will be gone, but cannot be reclaimed any more.
    for (Feature& each : ground.world.terrain.features) each.fadeTicks = 1;
    EXPECT_EQ(clearable(20, 20), std::nullopt);
    EXPECT_FALSE(ground.check(house, 20, 20));
    EXPECT_TRUE(ground.check(house, 20, 20, {.structuresOnly = true}));
}

TEST(Placement, LetsIdleUnitsOfTheBuilderMakeWay) {
    const struct {
        const char* what;
        // Lambdas without captures turn into plain function pointers, so the table can hold what
        // sets one case apart from the next.
        void (*change)(Unit&);
        bool yields;
    } cases[] = {{"idle", [](Unit&) {}, true},
                 {"guards", [](Unit& u) { u.orders.emplace_back().guard = true; }, true},
                 {"drives", [](Unit& u) { u.orders.emplace_back(); }, false},
                 {"builds", [](Unit& u) { u.work.buildTarget = 9; }, false},
                 {"is paralysed", [](Unit& u) { u.paralysisTicks = 1; }, false},
                 {"is being built", [](Unit& u) { u.underConstruction = true; }, false},
                 {"belongs to somebody else", [](Unit& u) { u.owner = 1; }, false}};
    for (const auto& each : cases) {
        Ground ground;
        const UnitType& house = ground.building("ooooooooo");
        // The tank covers 22 and 23 on both axes. It shares the one cell 22, 22 with the house at
        // 20 and none with the house at 19, which is why even the other player may build there.
        each.change(ground.at(ground.sized("tank", 2), 22, 22));
        EXPECT_FALSE(ground.check(house, 20, 20)) << each.what;
        EXPECT_EQ(ground.order(house, 20, 20, 0), each.yields) << each.what;
        // No unit belongs to -1, so even the idle tank does not make way.
        EXPECT_FALSE(ground.order(house, 20, 20, -1)) << each.what;
        EXPECT_TRUE(ground.check(house, 20, 20, {.structuresOnly = true})) << each.what;
        EXPECT_TRUE(ground.order(house, 19, 19, 1)) << each.what;
    }
}

TEST(Placement, SeesEverybodyOnACrowdedSite) {
    Ground ground;
    const UnitType &house = ground.building("ooooooooo"), &tank = ground.sized("tank", 2);
    const std::int32_t first = ground.at(tank, 21, 21).id;
    ground.at(tank, 21, 21, 1);
    // The first tank would yield to its owner, so the answer depends on finding the second one on
    // the very same cells.
    EXPECT_FALSE(ground.order(house, 20, 20, 0)) << "the second one stays";
    EXPECT_FALSE(ground.order(house, 20, 20, 1)) << "the first one stays";
    ground.world.unit(first)->owner = 1;
    EXPECT_TRUE(ground.order(house, 20, 20, 1));

    // A builder that makes a unit can stand on the site, for a building it has to step off.
    Unit& builder = ground.at(tank, 40, 40);
    // With an order it is no longer idle and would not step aside, so the next line can pass only
    // because the builder's id is given.
    builder.orders.emplace_back();
    EXPECT_TRUE(ground.order(tank, 40, 40, 0, builder.id));
    EXPECT_FALSE(ground.order(house, 40, 40, 0, builder.id));
}

TEST(Placement, SharesTheOpenCellsOfYards) {
    Ground ground;
    Unit& built = ground.at(ground.building("ooocccyyy"), 20, 20);
    const UnitType& wall = ground.building("f", 1);
    const auto free = [&] {
        return std::array{ground.check(wall, 21, 20), ground.check(wall, 21, 21), ground.check(wall, 21, 22)};
    };
    // The three walls would stand on o, c and y. The o is closed and the y open in both states,
    // while c follows the yard.
    EXPECT_EQ(free(), (std::array{false, false, true}));
    scriptOf(ground.world, built).yardOpen = true;
    yardChanged(ground.world, built);
    EXPECT_EQ(free(), (std::array{false, true, true}));
}

TEST(Placement, SetsUnitsDownAwayFromOthers) {
    Ground ground;
    const UnitType& tank = ground.sized("tank", 2);
    ground.add(tank, 400, 400);
    // The centres have to be 28 apart, a little less than the 32 that a tank is wide.
    EXPECT_FALSE(canPlace(ground.world, &tank, 427, 400));
    EXPECT_TRUE(canPlace(ground.world, &tank, 428, 400));
    EXPECT_TRUE(ground.order(tank, 26, 24, 1)) << "a site needs only its cells";
}

TEST(Placement, TellsWhereABodyCanStand) {
    Ground ground;
    ground.heights[10 * cells + 10] = 81;
    ground.heights[30 * cells + 30] = 19;
    ground.lay(40);
    UnitType &tank = ground.sized("tank", 2), &plane = ground.sized("plane", 2),
             &ship = ground.sized("ship", 2);
    // The peak of 81 stands 31 above the ground of 50, exactly what is allowed here, so the 30 set
    // further down is one too little.
    tank.maxSlope = tank.maxWaterSlope = 31;
    ship.maxSlope = ship.maxWaterSlope = plane.maxSlope = plane.maxWaterSlope = 255;
    plane.canFly = true;
    ship.moveKind = MoveKind::Naval;
    const auto stands = [&](const UnitType& type, std::int32_t x) {
        return mobilePlacement(ground.world, type, 0, {x, x});
    };
    EXPECT_TRUE(stands(tank, 10));
    EXPECT_FALSE(stands(ship, 10)) << "no water";
    tank.maxSlope = 30;
    EXPECT_FALSE(stands(tank, 10)) << "too steep";
    // The hollow of 19 lies 21 below the sea. It drops by 31 from 50, which maxWaterSlope still
    // allows, so the depth is what fails.
    EXPECT_FALSE(stands(tank, 30)) << "too deep";
    EXPECT_TRUE(stands(plane, 30));

    const std::int32_t self = ground.at(tank, 20, 20).id;
    const std::int32_t other = ground.at(tank, 23, 20).id;
    ground.at(ground.building("oooo", 2), 26, 20);
    ground.put(Tree, 20, 23);
    // A spot is two cells wide. From 22 it reaches the other tank at 23, which mobileBlockersOk
    // forgives, and from 25 the building at 26, which it does not. From row 22 it reaches the tree
    // in row 23.
    const auto spot = [&](std::int32_t x, std::int32_t z, bool mobileBlockersOk = false) {
        return mobilePlacement(ground.world, tank, self, {x, z}, mobileBlockersOk);
    };
    EXPECT_TRUE(spot(21, 20)) << "not in its own way";
    EXPECT_FALSE(spot(22, 20)) << other;
    EXPECT_TRUE(spot(22, 20, true));
    EXPECT_FALSE(spot(25, 20, true));
    EXPECT_FALSE(spot(20, 22));
}

TEST(ExitSpots, LeadClearOfTheDoorAndOfOthers) {
    Ground ground;
    UnitType& tank = ground.sized("tank", 2);
    tank.stepTicks = 5;
    // The building spans 416 to 464. A tank dropped at 480, 448 covers 464 to 496 across and 432
    // to 464 down, so it just touches the building on one side and the tanks at 480, 480 on the
    // other.
    ground.at(ground.building("ooooooooo"), 26, 26);
    const auto leave = [&](float z, std::int32_t unit) {
        // Units were added since the last question, so the grid is rebuilt before the next one.
        spatial::rebuildUnitGrid(ground.world);
        const ExitSpot spot = exitSpot(ground.world, tank, 480, z, unit).value_or(ExitSpot{});
        return std::pair(spot.x, spot.z);
    };

    // The nearest place is 208 away from it, but it runs on for 220.
    const std::int32_t first = ground.add(tank, 480, 480).id;
    const auto spot = leave(690, first);
    // 704 lies 224 south of the tank, past the 220 that it runs on, whereas the nearer 688 would
    // be the 208.
    EXPECT_EQ(spot, std::pair(464.0f, 704.0f));

    // The next one keeps away from where the first is going.
    Order& way = ground.world.unit(first)->orders.emplace_back();
    // The first tank has not moved, so its order is the one sign of where it will end up. The next
    // is sent to 496, a tank's width of 32 east of that.
    way.x = Fixed::fromFloat(spot.first);
    way.z = Fixed::fromFloat(spot.second);
    const std::int32_t next = ground.add(tank, 480, 480).id;
    EXPECT_EQ(leave(690, next), std::pair(496.0f, 704.0f));

    // One that is dropped needs only room between the two and the building.
    EXPECT_EQ(leave(480, 0), std::pair(480.0f, 448.0f));

    tank.maxWaterDepth = 5;
    ground.lay(100);
    // The ground of 50 is now 50 deep throughout against the 5 that the tank can bear, so the
    // result is empty instead of some poor spot.
    EXPECT_FALSE(exitSpot(ground.world, tank, 480, 480)) << "nowhere to stand";
}

TEST(Placement, GeothermalBuildingsFindTheirVent) {
    Ground ground;
    ground.put(Vent, 20, 20);
    const Terrain& terrain = ground.world.terrain;
    const auto origins = [&](const std::string& yard, int size, Cell vent) {
        return geothermalOrigins(terrain, ground.building(yard, size), vent);
    };
    EXPECT_EQ(origins("G", 1, {20, 20}), (std::vector<Cell>{{20, 20}}));
    // The vent may lie under either G, the first cell or the middle one. The middle one puts the
    // origin at 19, 19, which is listed first although its letter comes later.
    EXPECT_EQ(origins("GoooGoooo", 3, {20, 20}), (std::vector<Cell>{{19, 19}, {20, 20}}));
    // A cell without a vent has no origins, and neither has a yard without a G.
    EXPECT_TRUE(origins("G", 1, {21, 20}).empty());
    EXPECT_TRUE(origins("ooooooooo", 3, {20, 20}).empty());
}

}  // namespace
}  // namespace vh::sim
