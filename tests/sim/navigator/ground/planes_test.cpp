/*
 * Checks the planes, which say for a kind of unit where it fits and which cells hang together.
 * Their cells are held against the world's own placement test, and planes built in slices or
 * mended after changes against ones built in one go. Changes to the ground reach a plane through a
 * sync or when it is next asked for, and a build may be under way meanwhile. Further tests watch
 * the cost: the budget of each tick, the debt for mending, and the reuse of places.
 */
#include "sim/navigator/grid/sectors.h"
#include "sim/navigator/ground/plane_build.h"
#include "sim/navigator/ground/self_check.h"
#include "sim/planes/features.h"
#include "sim/planes/placement.h"
#include "sim/planes/terrain.h"
#include "sim/world/unit_facts.h"
#include "tests/sim/navigator/ground/still_ground.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <random>
#include <vector>

namespace vh::sim::nav {
namespace {

using test::StillGround;

int below(std::mt19937& random, int count) {
    return static_cast<int>(random() % static_cast<unsigned>(count));
}

UnitType& factoryOf(StillGround& ground) {
    UnitType& factory = ground.type("factory");
    factory.maxVelocity = Fixed();
    factory.footprintX = 4;
    factory.footprintZ = 3;
    // The rows join into one string of 4 * 3 = 12 characters, one for each cell of the footprint.
    factory.yardMap =
        "oooo"
        "oCc."
        "YyCo";
    return factory;
}

// The flag alone changes nothing on the ground. The world has to be told of it, or the planes
// would keep the old yard.
void setYard(World& world, std::int32_t id, bool open) {
    scriptOf(world, *world.unit(id)).yardOpen = open;
    yardChanged(world, *world.unit(id));
}

// A shore that rises to the east, with bumps, trees of two sizes and a bush that blocks nobody.
void makeRoughLand(World& world) {
    constexpr int side = 64;
    std::mt19937 random(5);
    std::vector<std::uint8_t> heights;
    // Heights climb by 2 a column and pass the 60 given to setTerrain at column 30. The highest,
    // 126 + 25 = 151, still fits a byte.
    for (int i = 0; i < side * side; ++i)
        heights.push_back(static_cast<std::uint8_t>(2 * (i % side) + (below(random, 30) == 0 ? 25 : 0)));
    setTerrain(world.terrain, heights, side, side, 60);

    std::vector<std::uint16_t> codes(heights.size(), cell_code::empty);
    // The codes 0 to 2 are places in the list of names below, so each kind is strewn about 20
    // times.
    for (int i = 0; i < 60; ++i) codes[at(below(random, side * side))] = static_cast<std::uint16_t>(i % 3);
    features::setMapPlacementFeatures(world, codes,
                                      {{.name = "tree", .blocking = true, .clearable = true},
                                       {.name = "rock", .footprintX = 3, .footprintZ = 2, .blocking = true},
                                       {.name = "bush"}},
                                      {"tree", "rock", "bush"}, {});
}

// A cell that the plane opens and the step refuses would hold every unit that is routed over it.
TEST(Planes, AgreeWithTheWorldOnEveryCell) {
    StillGround ground;
    makeRoughLand(ground.world);
    UnitType &tank = ground.walker(2), &ship = ground.walker(3), &hover = ground.walker(1);
    tank.maxSlope = 12;
    // A footprint of 2 x 1 shows up any mix-up of the two axes.
    tank.footprintZ = 1;
    ship.moveKind = MoveKind::Naval;
    hover.moveKind = MoveKind::Hover;
    hover.maxWaterSlope = 10;
    const std::int32_t factory = ground.place(factoryOf(ground), {40, 30});

    const auto expectAgreement = [&](const char* when) {
        for (const UnitType* type : {&tank, &ship, &hover}) {
            const Plane& plane = ground.planeOf(*type);
            // Without this a plane that is shut everywhere could agree with a world that refuses
            // everything.
            EXPECT_GT(std::ranges::count(plane.fits, 1), 300);
            for (CellIndex i = 0; at(i) < plane.fits.size(); ++i)
                ASSERT_EQ(plane.fitsAt(i), mobilePlacement(ground.world, *type, 0, plane.cellOf(i)))
                    << type->name << " at " << i << ' ' << when;
        }
    };
    expectAgreement("at first");
    setYard(ground.world, factory, true);
    expectAgreement("with the yard open");
    setYard(ground.world, factory, false);
    ASSERT_TRUE(features::addFeature(
        ground.world,
        {.id = 9000, .x = centreOf(50, 1), .z = centreOf(20, 1), .blocking = true, .alive = true}));
    expectAgreement("with the yard shut and a new wreck");
    ground.kill(factory);
    features::leaveCells(ground.world, {50, 20});
    expectAgreement("with both gone");
}

TEST(Planes, AGapJoinsTheSidesOfAWallForThoseWhoFitThrough) {
    StillGround ground;
    ground.buildWall();
    // Up to size 3 the gap joins both sides to a single component. At size 4 it is too narrow, and
    // the map falls into 1020 and 2280 cells.
    const std::vector<std::vector<int>> sizes{{3849}, {3664}, {3481}, {1020, 2280}};
    for (int footprint = 1; footprint <= 4; ++footprint) {
        std::vector<int> found;
        for (const Component& each : ground.planeOf(ground.walker(footprint)).components)
            found.push_back(each.cells);
        EXPECT_EQ(found, sizes[at(footprint - 1)]);
    }
}

TEST(Planes, ComeOutTheSameWhateverTheBudgetAndTheWorkers) {
    StillGround ground;
    makeRoughLand(ground.world);
    ground.walker(2).maxSlope = 12;
    const Plane whole = ground.planeOf(ground.walker(2));
    // With a single component a wrong numbering of the labels would go unnoticed.
    ASSERT_GT(whole.labelCount, 1);

    ground.world.runtime.wantedWorkers = 3;
    ground.nav.tuning.parPerturb = 7;
    // A budget of 1 stops the build at every point where it can stop, and 100,000 lets it run in
    // long slices.
    for (const std::uint64_t budget : {1U, 63U, 1000U, 100'000U}) {
        Plane sliced = whole;
        startBuild(ground.world, sliced);
        while (!sliced.ready()) {
            ASSERT_LE(advanceBuild(ground.world, sliced, budget), budget);
            // Goes on with a copy after each slice, so all that a half-done build needs must lie
            // in the plane and survive copying.
            sliced = Plane(sliced);
        }
        EXPECT_TRUE(std::ranges::equal(sliced.fits, whole.fits)) << budget;
        EXPECT_TRUE(std::ranges::equal(sliced.labels, whole.labels)) << budget;
        EXPECT_EQ(sliced.components, whole.components) << budget;
    }
}

// Long thin walls cut the map into many pieces and join them again, several at a time.
TEST(Planes, StayTrueThroughRandomChangesAlsoWhileTheyAreBuilt) {
    StillGround ground(70);
    World& world = ground.world;
    const std::vector<std::int32_t> units{ground.place(ground.walker(1), {1, 1}),
                                          ground.place(ground.walker(3), {3, 3})};
    const UnitType& factory = factoryOf(ground);
    std::vector<std::int32_t> factories;
    std::mt19937 random(11);
    const auto changeSomething = [&] {
        // Ranges from -8 to 71 on a map of 70, so some walls begin or end outside it.
        const Cell where{below(random, 80) - 8, below(random, 80) - 8};
        const int length = 1 + below(random, 45), thickness = 1 + below(random, 2),
                  choice = below(random, 10);
        const CellRect wall = below(random, 2) != 0 ? CellRect{where.x, where.z, length, thickness}
                                                    : CellRect{where.x, where.z, thickness, length};
        // Of ten choices three close a wall and four clear one, up to 3 cells wider and longer
        // than drawn. The rest place a factory, turn a yard, or remove the oldest factory. While
        // there is none, all three of them place one.
        if (choice < 3) {
            ground.close(wall);
        } else if (choice < 7) {
            ground.clear({wall.x, wall.z, wall.width + choice - 3, wall.height + choice - 3});
        } else if (choice == 7 || factories.empty()) {
            factories.push_back(ground.place(factory, {below(random, 66), below(random, 66)}));
        } else if (choice == 8) {
            setYard(world, factories[at(below(random, std::ssize(factories)))], below(random, 2) != 0);
        } else {
            ground.kill(factories.front());
            factories.erase(factories.begin());
        }
    };

    std::int32_t mostComponents = 0;
    for (int round = 0; round < 600; ++round) {
        Plane& plane = ground.planeOf(*world.unit(units[at(round % 2)])->type);
        std::uint64_t work = 0;
        // Asks for a side of each of the 3 x 3 sectors, so that the plane holds derived lists
        // which the coming changes can make stale.
        for (std::int32_t sector = 0; sector < 9; ++sector)
            hier::side(plane, sector, static_cast<std::uint8_t>(below(random, 2)), work);
        // Throws the plane away every 25th round. As 25 is odd and the rounds alternate, both
        // units' planes get their turn.
        if (round % 25 == 0) {
            plane.builtVersion = neverBuilt;
            startBuild(world, plane);
        }
        do {
            // One to three changes fall between any two slices of a build. A plane that is ready
            // gets one such batch as well.
            for (int i = below(random, 3); i >= 0; --i) changeSomething();
            syncStatic(world);
            advanceBuild(world, plane, 5000);
        } while (!plane.ready());

        // Taken before the comparison: if a plane had to be built anew to match, the work would
        // rise. Round 0 is excused, because the second unit's plane is first needed there.
        const std::uint64_t builds = ground.nav.work.planeWork;
        for (const std::int32_t id : units) ASSERT_TRUE(planeMatchesRebuild(world, *world.unit(id))) << round;
        ASSERT_TRUE(round == 0 || ground.nav.work.planeWork == builds) << "it was rebuilt, not mended";
        mostComponents = std::max(mostComponents, plane.labelCount);
    }
    // Makes sure that the random walls really did cut the map into many pieces.
    EXPECT_GT(mostComponents, 8);
}

TEST(Planes, ShuttingAPenCostsAsMuchAsThePenAndLeavesNoLabelsBehind) {
    StillGround ground(256);
    const Unit& tank = *ground.world.unit(ground.place(ground.walker(2), {5, 5}));
    ground.close({100, 100, 12, 12});
    ground.clear({101, 101, 10, 10});
    const CellRect gate{100, 104, 1, 3};
    ground.clear(gate);
    // The plane is built while the gate is open, so that shutting it has to be mended.
    const Plane& plane = ground.planeOf(*tank.type);

    ground.close(gate);
    syncStatic(ground.world);
    EXPECT_NE(plane.labelAt(Cell{105, 105}), plane.labelAt(Cell{5, 5}));
    // The pen holds 10 * 10 cells and the map 65,536. A debt below 5000 shows that the mending did
    // not go over the whole map.
    EXPECT_THAT(ground.nav.ground.planeDebt, testing::AllOf(testing::Gt(0U), testing::Lt(5000U)));

    // Even rounds open the gate and odd ones shut it, so the pen is split off 1200 times and ends
    // up shut.
    for (int i = 0; i < 2400; ++i) {
        blockCells(ground.world, gate, i % 2 != 0);
        syncStatic(ground.world);
    }
    // Far fewer than the 1200 splits, so labels no longer in use must be given back.
    EXPECT_LT(plane.components.size(), 200U);
    // Nothing pays the debt off here, so it climbs to its cap and stays there.
    EXPECT_EQ(ground.nav.ground.planeDebt, maxPlaneDebt);
    EXPECT_TRUE(planeMatchesRebuild(ground.world, tank));
}

TEST(Planes, AreBuiltAnewAfterMoreChangesThanTheWorldLists) {
    StillGround ground;
    const Unit& scout = *ground.world.unit(ground.place(ground.walker(1), {1, 60}));
    ground.planeOf(*scout.type);
    Plane& building = ground.nav.ground.planes[at(planeFor(ground.world, ground.walker(2)))];
    // This plane is begun before the changes and carried on after them, so cells it has already
    // read may be out of date.
    startBuild(ground.world, building);
    advanceBuild(ground.world, building, 10'000);

    // Shuts rows 0 to 21 over 50 columns, one cell at a time. The last one is {49, 21}, which the
    // next line asks for.
    for (int i = 0; i < 1100; ++i) ground.close({i % 50, i / 50, 1, 1});
    EXPECT_FALSE(staticLegal(ground.world, scout, {49, 21}));
    EXPECT_TRUE(planeMatchesRebuild(ground.world, scout));
    advanceBuild(ground.world, building, 1'000'000);
    EXPECT_FALSE(building.fitsAt(Cell{3, 3}));
}

TEST(Planes, ALargeOneIsQueuedAndKeepsToTheBudgetOfEachTick) {
    StillGround ground(512);
    const std::int32_t index = planeFor(ground.world, ground.walker(2));
    int ticks = 0;
    for (bool finished = false; !finished; ++ticks) {
        // The budget is spent by the builds and has to be filled up again for each tick.
        ground.nav.ground.planeBudget = budget::planes;
        ASSERT_FALSE(requestPlane(ground.world, index));
        const std::uint64_t before = ground.nav.work.planeWork;
        finished = advancePlaneBuilds(ground.world);
        EXPECT_LE(ground.nav.work.planeWork - before, budget::planes);
    }
    EXPECT_EQ(ticks, 2);
    EXPECT_TRUE(requestPlane(ground.world, index));
    // The plane was requested in each tick, yet no second entry is left behind.
    EXPECT_TRUE(ground.nav.ground.planeQueue.empty());
}

TEST(Planes, AreReadyBeforeTheFirstOrderOfAUnitThatHasStoodAWhile) {
    StillGround ground;
    ground.type("plane").canFly = true;
    for (const UnitType* type :
         {&ground.type("plane"), &factoryOf(ground), &ground.walker(9), &ground.walker(2), &ground.walker(3)})
        ground.place(*type, {10, 10});
    for (ground.world.clock.tick = 1; ground.world.clock.tick < 200; ++ground.world.clock.tick)
        tricklePlanes(ground.world);

    // Only sizes 2 and 3 get a plane. The flyer, the factory and the walker of size 9 leave none.
    ASSERT_EQ(ground.nav.ground.planes.size(), 2U);
    for (const int size : {2, 3})
        EXPECT_TRUE(requestPlane(ground.world, planeFor(ground.world, ground.walker(size))));
}

TEST(Planes, ANewKeyTakesThePlaceOfTheLongestUnusedThatNobodyNeeds) {
    StillGround ground;
    World& world = ground.world;
    const auto climber = [&](int slope) -> UnitType& {
        UnitType& type = ground.type(std::to_string(slope));
        type.maxSlope = slope;
        return type;
    };
    // Fills places 0 to 23 in turn, each last used a tick later than the one before.
    for (int slope = 0; slope < 24; ++slope, ++world.clock.tick) ground.planeOf(climber(slope));
    // Now the three oldest are needed: a group holds plane 0, a waiting order needs plane 1, and
    // plane 2 is asked for again below.
    ground.nav.core.groups.obtain(1).plane = 0;
    const std::int32_t waiting = ground.place(climber(1), {5, 5});
    ground.nav.core.queue.push_back({.serial = 1, .unit = waiting});
    ground.nav.core.pendingMarks.assign(at(waiting) + 1, 1);
    ground.planeOf(climber(2));

    const Plane& taken = ground.planeOf(climber(50));
    EXPECT_EQ(taken.index, 3);
    // The place is reused but the serial is new, the 25th, which tells the new plane from the one
    // that was there.
    EXPECT_EQ(taken.serial, 25);
}

}  // namespace
}  // namespace vh::sim::nav
