#include "sim/orders/paths.h"

#include "sim/orders/world_path_host.h"
#include "sim/planes/blocking.h"
#include "sim/planes/nav_classes.h"
#include "sim/search/path_goal.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

struct Field : test::FlatWorld {
    Field() {
        UnitType& tank = type("tank");
        tank.footprintX = tank.footprintZ = 2;
        tank.sightDistance = 32;
        buildNavClasses(world.terrain, types);
        world.tick();
        world.sight.exploredPlane.assign(world.sight.exploredPlane.size(), 0xFFFF);
    }

    Unit& tankAt(float x, float z) { return add(type("tank"), x, z); }

    Order& sendTo(Unit& unit, float x, float z, bool mission = false) {
        Order& order = unit.orders.emplace_back();
        order.x = Fixed::fromFloat(x);
        order.z = Fixed::fromFloat(z);
        order.base = true;
        order.groundMission = mission;
        order.pathSerial = ++world.clock.orderSerial;
        requestPath(world, unit, order.x, order.z);
        return order;
    }

    std::string way(const Unit& unit) const {
        std::string points;
        for (const Order& leg : unit.orders)
            points += std::to_string(leg.x.floorInt()) + "," + std::to_string(leg.z.floorInt()) +
                      (leg.base ? "! " : " ");
        return points;
    }
};

TEST(Paths, LeadRoundWhatIsKnownToStandThere) {
    Field field;
    World& world = field.world;
    blockCells(world, {30, 10, 2, 40}, true);
    for (std::uint16_t& cell : world.sight.exploredPlane) cell = 1;  // player 1 has seen nothing
    const std::int32_t mine = field.tankAt(200, 480).id,
                       other = field.add(field.type("tank"), 200, 512, 1).id;
    for (const std::int32_t id : {mine, other}) field.sendTo(*world.unit(id), 640.5f, 480);
    field.run(58);
    EXPECT_TRUE(pathPending(world, *world.unit(mine))) << "nobody searches in the first two seconds";
    field.run(2);

    const Unit& unit = *world.unit(mine);
    EXPECT_FALSE(pathPending(world, unit));
    EXPECT_GT(unit.orders.size(), 2U);
    EXPECT_EQ(unit.orders.back().x, Fixed::fromFloat(640.5f)) << "the very point";
    EXPECT_TRUE(unit.orders.back().base);
    EXPECT_FALSE(unit.orders.front().base);
    EXPECT_LT(world.unit(other)->orders.size(), unit.orders.size()) << "goes straight through the unknown";
}

TEST(Paths, GoRoundBodiesThatHaveStoodForAWhile) {
    Field field;
    World& world = field.world;
    for (int z = 0; z < 64; z += 2)
        field.tankAt(512, static_cast<float>(z * 16 + 16));  // from border to border
    const std::int32_t id = field.tankAt(320, 480).id;
    const auto search = [&] {
        WorldPathHost host(world);
        const PathStart start = host.prepare(id, Standing::GoRound);
        EXPECT_EQ(start.cell, (PathCell{19, 29}));
        const int own = host.classOf(id, start.cell), wall = host.classOf(id, {31, 29});
        host.release(id);
        return std::pair{own, wall};
    };
    EXPECT_EQ(search(), (std::pair{6, 6})) << "they may drive on any moment";
    field.run(31);
    EXPECT_EQ(search(), (std::pair{6, 0}));
    EXPECT_EQ(search(), (std::pair{6, 0})) << "never in its own way";
}

TEST(Paths, BecomeTheLegsOfAnOrder) {
    std::vector<PathCell> longWay;
    for (std::int32_t i = 0; i < 25; ++i) longWay.push_back({i, i % 2});
    const struct {
        const char* what;
        PathRoute route;
        void (*change)(Order&);
        const char* way;
    } cases[] = {
        {"to the point", {.corners = {{4, 4}, {6, 4}, {8, 4}}}, nullptr, "112,80 150,86! "},
        {"straight to the point", {.corners = {{4, 4}, {8, 4}}}, nullptr, "150,86! "},
        {"to a cell", {.corners = {{4, 4}, {8, 4}}}, [](Order& o) { o.goalSnapped = true; }, "144,80! "},
        {"a mission", {.corners = {{4, 4}, {8, 4}}}, [](Order& o) { o.groundMission = true; }, "144,80! "},
        {"not quite there", {.corners = {{4, 4}, {7, 4}}, .approximate = true}, nullptr, "128,80 150,86! "},
        {"near an area",
         {.corners = {{4, 4}, {7, 4}}, .approximate = true},
         [](Order& o) { o.ringGoal.emplace(); },
         "128,80! "},
        {"no step", {.corners = {{7, 4}}, .approximate = true}, [](Order& o) { o.load = true; }, "128,80! "},
    };
    for (const auto& c : cases) {
        Field field;
        Unit& unit = field.tankAt(84, 84);
        Order& order = unit.orders.emplace_back();
        order.base = true;
        if (c.change) c.change(order);
        WorldPathHost(field.world).deliver(unit.id, c.route, Fixed::fromInt(150), Fixed::fromInt(86));
        EXPECT_EQ(field.way(unit), c.way) << c.what;
        // The way begins in the middle of its first cells, wherever on them the unit stands.
        const bool leadsOn = c.route.corners.size() > 1;
        EXPECT_EQ(unit.orders.front().segmentX, Fixed::fromInt(leadsOn ? 80 : 84)) << c.what;
    }

    Field field;
    Unit& unit = field.tankAt(96, 96);
    unit.orders.emplace_back().base = true;
    WorldPathHost(field.world).deliver(unit.id, {.corners = longWay}, Fixed::fromInt(400), Fixed());
    EXPECT_EQ(unit.orders.size(), 20U) << "the rest is searched on the way";
    EXPECT_EQ(unit.orders[18].x, footprintCentre(19, 2));
}

// Friends may have made room before the way back to a corner is found.
TEST(Paths, LeadBackOnlyToACornerThatIsStillAhead) {
    const std::vector<PathCell> bend{{4, 4}, {4, 8}, {8, 4}};
    struct Case {
        const char* what;
        std::vector<PathCell> corners;
        int x;
        const char* way;
    };
    for (const Case& c : {Case{"ahead", bend, 144, "80,144 144,80 400,80! "},
                          {"passed", bend, 112, "144,80 400,80! "},
                          {"reached", {}, 112, "144,80 400,80! "}}) {
        Field field;
        Unit& unit = field.tankAt(84, 84);
        for (const int x : {144, 400}) {
            Order& leg = unit.orders.emplace_back();
            leg.x = Fixed::fromInt(x);
            leg.z = Fixed::fromInt(80);
            leg.base = x == 400;
        }
        WorldPathHost(field.world)
            .deliver(unit.id, {.corners = c.corners, .standing = Standing::Overlook, .wholeWay = true},
                     Fixed::fromInt(c.x), Fixed::fromInt(80));
        EXPECT_EQ(field.way(unit), c.way) << c.what;
        EXPECT_FALSE(unit.orders.back().halted) << c.what;
    }
}

TEST(Paths, TellTheMissionWhenThereIsNone) {
    Field field;
    World& world = field.world;
    blockCells(world, {40, 0, 2, 64}, true);
    const std::int32_t lost = field.tankAt(320, 480).id, there = field.tankAt(160, 160).id;
    field.sendTo(*world.unit(lost), 900, 480, true);
    field.sendTo(*world.unit(there), 160, 160, true);
    std::uint32_t far = 0, near = 0;
    for (int tick = 0; tick < 70; ++tick) {
        field.run(1);
        for (const Order& order : world.unit(lost)->orders) far |= order.missionA.pending;
        for (const Order& order : world.unit(there)->orders) near |= order.missionA.pending;
    }
    EXPECT_EQ(far & (mission_event::goalReachable | mission_event::goalUnreachable),
              mission_event::goalUnreachable);
    EXPECT_EQ(near & mission_event::pathFailed, 0U) << "it was there all the time";
}

TEST(Paths, AreForgottenWithTheirUnitAndKeptInCopies) {
    Field field;
    World& world = field.world;
    blockCells(world, {30, 0, 2, 62}, true);
    const std::int32_t first = field.tankAt(320, 100).id, second = field.tankAt(320, 480).id;
    world.clock.tick = 60;
    world.movement.pathService.workPerTick = 200;
    for (const std::int32_t id : {first, second}) field.sendTo(*world.unit(id), 640, 100);
    while (world.terrain.activeSearchPlane < 0) field.run(1);
    World copy(world);
    const auto kept = world.keyframe();
    field.run(60);
    const std::uint64_t expected = world.stateHash();
    for (int i = 0; i < 60; ++i) copy.tick();
    EXPECT_EQ(copy.stateHash(), expected);
    world.restoreFrom(*kept);
    field.run(60);
    EXPECT_EQ(world.stateHash(), expected);

    world.restoreFrom(*kept);
    for (Unit& unit : world.roster.units) unit.deathAge = 30000;
    field.run(1);
    EXPECT_EQ(world.terrain.activeSearchPlane, -1);
    EXPECT_TRUE(world.movement.looseBodies.empty());
    EXPECT_NO_THROW(field.run(60));
}

TEST(Paths, HeadForTheMiddleOfARing) {
    Field field;
    UnitType& scout = field.type("scout");
    const Unit& unit = field.add(scout, 168, 300);
    const RetailRingGoal ring{10, 10, 32, 64, 16};
    EXPECT_EQ(navigationPoint(ring, unit), (std::pair{Fixed::fromInt(168), Fixed::fromInt(216)}));
}

}  // namespace
}  // namespace vh::sim
