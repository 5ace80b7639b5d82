/*
 * Drives tanks over a map of 64 by 64 cells, 16 map units to a cell, and checks whole journeys as
 * well as single steps. Ground prepares the world, with navigation classes built and the map
 * explored, so that orders can be followed at once. The journeys are given as orders, run tick by
 * tick and judged by the cells in which a tank ends; walls come from blockCells(). The finer tests
 * skip the orders and call commitGroundStep() or the line distance directly.
 */
#include "sim/ground/steering.h"
#include "sim/orders/entry.h"
#include "sim/planes/blocking.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/terrain.h"
#include "tests/support/flat_world.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <utility>
#include <vector>

namespace vh::sim {
namespace {

using ground::commitGroundStep;

// Everybody knows the ground, and units may already look for their way.
struct Ground : test::FlatWorld {
    explicit Ground(int cells = 64) : FlatWorld(2, cells) {
        UnitType& tank = type("tank");
        tank.footprintX = tank.footprintZ = 2;
        tank.turnInPlaceRate = 500;
        // Comes after the footprint is set, as the classes are built from the types and terrain
        // handed over here. The test that changes the heights and the way of moving builds them
        // again.
        buildNavClasses(world.terrain, types);
        run(60);
        world.sight.exploredPlane.assign(world.sight.exploredPlane.size(), 0xFFFF);
    }

    Unit& tankAt(float x, float z) { return add(type("tank"), x, z); }
    void send(const Unit& unit, float x, float z, bool append = false) {
        orders::order(world, unit.id, x, z, append);
    }
    // Runs until the unit has neither orders nor speed. A tank that does not come to rest yields
    // the limit itself, so that a check for fewer ticks fails. The unit has to stay in the world
    // meanwhile.
    int ticksToRest(std::int32_t id, int most = 3000) {
        int ticks = 0;
        while (ticks < most && (!world.unit(id)->orders.empty() || world.unit(id)->speed > Fixed())) {
            run(1);
            ++ticks;
        }
        return ticks;
    }
};

// The corner with the smallest x and z stands for the whole footprint. For a body of 2 cells, x
// from 488 to just under 504 gives column 30, so equal cells do not mean equal positions.
Cell cellOf(const Unit& unit) {
    const CellRect body = footprintOf(*unit.type, unit.x, unit.z);
    return {body.x, body.z};
}

TEST(Driving, EndsInTheCellsOfTheGoal) {
    for (const auto& [x, z] : {std::pair{700, 480}, {320, 100}, {100, 900}, {330, 470}}) {
        Ground ground;
        const std::int32_t id = ground.tankAt(320, 480).id;
        ground.send(*ground.world.unit(id), static_cast<float>(x), static_cast<float>(z));
        EXPECT_LT(ground.ticksToRest(id), 600) << x << ", " << z;
        const CellRect goal = footprintOf(ground.type("tank"), Fixed::fromInt(x), Fixed::fromInt(z));
        EXPECT_EQ(cellOf(*ground.world.unit(id)), (Cell{goal.x, goal.z})) << x << ", " << z;
    }
}

TEST(Driving, FindsTheGateAndGoesFromPointToPoint) {
    Ground ground;
    // The two walls leave rows 50 to 52 open, a gate of 48 units for a tank of 32. The straight
    // way along z 200 is shut.
    blockCells(ground.world, {30, 0, 2, 50}, true);
    blockCells(ground.world, {30, 53, 2, 11}, true);
    const std::int32_t id = ground.tankAt(200, 200).id;
    ground.send(*ground.world.unit(id), 800, 200);
    ground.send(*ground.world.unit(id), 800, 600, true);
    bool wasThere = false;
    for (int tick = 0; tick < 2000; ++tick) {
        ground.run(1);
        // The first goal, 800, 200, is cell 49, 12. It has to be caught on the way, since the tank
        // drives on to the second one queued behind it.
        wasThere |= cellOf(*ground.world.unit(id)) == Cell{49, 12};
    }
    EXPECT_TRUE(wasThere);
    EXPECT_TRUE(ground.world.unit(id)->orders.empty());
    EXPECT_EQ(cellOf(*ground.world.unit(id)), (Cell{49, 37}));
}

TEST(Driving, EndsAsNearAsItCanGetToAClosedPlace) {
    Ground ground;
    // The closed square reaches 64 units from the goal to each side. A tank of 32 right beside it
    // has its centre about 80 away, hence the limit of 100.
    blockCells(ground.world, {36, 26, 8, 8}, true);
    const std::int32_t id = ground.tankAt(200, 480).id;
    ground.send(*ground.world.unit(id), 640, 480);
    EXPECT_LT(ground.ticksToRest(id), 1000);
    const Unit& unit = *ground.world.unit(id);
    EXPECT_TRUE(unit.orders.empty());
    EXPECT_LE(distanceSq(unit.x, unit.z, Fixed::fromInt(640), Fixed::fromInt(480)), 100 * 100);
}

TEST(Driving, GoesToAndFroOnPatrol) {
    Ground ground;
    const std::int32_t id = ground.tankAt(200, 480).id;
    orders::patrol(ground.world, id, 500, 480);
    int turns = 0;
    bool east = true;
    for (int tick = 0; tick < 2400; ++tick) {
        ground.run(1);
        const std::int32_t x = ground.world.unit(id)->x.floorInt();
        // Each end has its own mark, 480 and 220, and they take turns, so lingering at one end
        // counts as a single turn.
        if (east ? x > 480 : x < 220) {
            east = !east;
            ++turns;
        }
    }
    EXPECT_GE(turns, 6);

    // A point for an idle unit makes a patrol with the place where the unit is when it begins.
    const std::int32_t other = ground.tankAt(200, 800).id;
    orders::queuePatrol(ground.world, other, 500, 800);
    ground.run(1);
    ASSERT_EQ(ground.world.unit(other)->orders.size(), 2U);
    EXPECT_EQ(ground.world.unit(other)->orders[1].x.floorInt(), 200);
}

TEST(Driving, NobodyEntersWhatOthersHoldOrWallsClose) {
    Ground ground;
    blockCells(ground.world, {36, 0, 2, 64}, true);
    std::vector<std::int32_t> ids;
    for (int i = 0; i < 40; ++i)
        ids.push_back(
            ground.tankAt(static_cast<float>(80 + i % 8 * 48), static_cast<float>(300 + i / 8 * 48)).id);
    for (const std::int32_t id : ids) ground.send(*ground.world.unit(id), 540, 400);
    for (int tick = 0; tick < 600; ++tick) {
        ground.run(1);
        std::vector<std::int32_t> holders(64 * 64);
        for (const std::int32_t id : ids) {
            const Unit& unit = *ground.world.unit(id);
            eachCell(footprintOf(*unit.type, unit.x, unit.z), 64, 64, [&](std::size_t cell) {
                // Relies on ids other than 0: a free cell hands back 0, and anything else means
                // that two tanks hold the cell in the same tick.
                ASSERT_EQ(std::exchange(holders[cell], id), 0) << "tick " << tick;
                ASSERT_FALSE(ground.world.terrain.landNav.blocked(cell)) << "tick " << tick;
            });
        }
    }
}

TEST(Steering, ARefusedStepSlidesAlongTheEdgeOfItsCells) {
    Ground ground;
    blockCells(ground.world, {32, 28, 1, 8}, true);
    Unit& unit = ground.tankAt(496, 496);  // cells 30 and 31, the wall right beside them
    const auto step = [&](float dx, float dz) {
        unit.speed = Fixed::fromInt(2);
        commitGroundStep(ground.world, unit, {Fixed::fromFloat(dx), Fixed::fromFloat(dz)}, false);
    };
    step(2, 0);
    EXPECT_EQ(unit.motion.blockedSteps, 0) << "there is room within the cells";
    EXPECT_EQ(unit.x, Fixed::fromInt(498));
    for (const int blocked : {1, 2, 2}) {
        // From 498 a step of 8 would lead to 506, but from 504 on the body needs column 32, the
        // wall. So x stops one raw unit short of 504, while z still gains 1 a step, from 496 to
        // 499. The count of blocked steps stays at 2.
        step(8, 1);
        EXPECT_EQ(unit.motion.blockedSteps, blocked);
        EXPECT_EQ(cellOf(unit), (Cell{30, 30}));
        EXPECT_EQ(unit.x, Fixed::fromRaw((504 << 16) - 1));
        EXPECT_EQ(unit.speed, Fixed::fromRaw(unit.maxSpeed.raw() / 2));
    }
    EXPECT_EQ(unit.z, Fixed::fromInt(499));
    step(0, 6);
    EXPECT_EQ(cellOf(unit), (Cell{30, 31}));
    EXPECT_EQ(unit.motion.blockedSteps, 0);
}

TEST(Steering, ADiagonalStepMaySqueezeThroughUnlessToldNotTo) {
    for (const bool checkCorners : {false, true}) {
        Ground ground;
        // The body goes from cells 30 and 31 to 31 and 32 on both axes. The blocked cell 32, 30
        // belongs to neither place and is just brushed in passing, so checkCorners decides.
        blockCells(ground.world, {32, 30, 1, 1}, true);
        Unit& unit = ground.tankAt(503, 503);
        commitGroundStep(ground.world, unit, {Fixed::fromInt(2), Fixed::fromInt(2)}, checkCorners);
        EXPECT_EQ(cellOf(unit), checkCorners ? (Cell{30, 30}) : (Cell{31, 31}));
    }
}

// Ticks for the same way on different ground.
TEST(Steering, SlopesAndWaterCostTime) {
    const auto ticksOver = [](auto heightAt, int seaLevel, MoveKind kind) {
        std::vector<std::uint8_t> heights;
        for (int cell = 0; cell < 64 * 64; ++cell)
            heights.push_back(static_cast<std::uint8_t>(heightAt(cell % 64)));
        Ground ground;
        setTerrain(ground.world.terrain, heights, 64, 64, seaLevel);
        UnitType& type = ground.type("tank");
        type.moveKind = kind;
        type.canHover = kind == MoveKind::Hover;
        type.standOn(-8 << 16, 8 << 16, -8 << 16, 8 << 16);
        type.pitchScale = type.bankScale = Fixed::fromInt(1);
        buildNavClasses(ground.world.terrain, ground.types);
        ground.world.sight.exploredPlane.assign(ground.world.sight.exploredPlane.size(), 0xFFFF);
        const std::int32_t id = ground.tankAt(160, 480).id;
        ground.send(*ground.world.unit(id), 800, 480);
        const int ticks = ground.ticksToRest(id);
        EXPECT_EQ(cellOf(*ground.world.unit(id)), (Cell{49, 29}));
        return ticks;
    };
    const auto level = [](int) { return 50; };
    const int dry = ticksOver(level, 0, MoveKind::Ground);
    EXPECT_GT(ticksOver(level, 60, MoveKind::Ground), dry * 7 / 4);
    EXPECT_LT(ticksOver(level, 60, MoveKind::Hover), dry * 5 / 4);
    // Between x 160 and 800 the first slope climbs from 10 to 210 and the second falls from 210 to
    // 10, so the two drives differ in direction but not in steepness.
    const int up = ticksOver([](int x) { return std::clamp(5 * x - 40, 0, 255); }, 0, MoveKind::Ground),
              down = ticksOver([](int x) { return std::clamp(260 - 5 * x, 0, 255); }, 0, MoveKind::Ground);
    EXPECT_GT(up, dry * 5 / 4);
    EXPECT_LT(down, up);
}

TEST(Steering, MeasuresTheDistanceToALine) {
    const auto at = [](int x, int z) { return RetailSteeringPoint{Fixed::fromInt(x), Fixed::fromInt(z)}; };
    // The result is the squared distance: 3 aside gives 9. When both ends of the line are one
    // point, it is measured to that point, 3 * 3 + 4 * 4 = 25.
    EXPECT_EQ(retailLineDistance(at(3, 9), at(0, 0), at(0, 20)), 9);
    EXPECT_EQ(retailLineDistance(at(3, 9), at(0, 5), at(20, 5)), 16);
    EXPECT_EQ(retailLineDistance(at(3, 9), at(0, 5), at(0, 5)), 25);
    EXPECT_EQ(retailLineDistance(at(10, 0), at(0, 0), at(20, 20)), 50);
}

}  // namespace
}  // namespace vh::sim
