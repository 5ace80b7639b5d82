#include "sim/build/production.h"

#include "sim/commands/commands.h"
#include "sim/orders/entry.h"
#include "sim/orders/stances.h"
#include "sim/planes/bodies.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/terrain.h"
#include "sim/units/unit_scripts.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "tests/support/demo_match.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

using test::FlatWorld;
using enum cob::Opcode;

// A factory that makes a tank in some ten ticks, on a pad in its middle, once its script is ready.
struct Works {
    FlatWorld flat;
    UnitType& tank = flat.type("tank");
    UnitType& scout = flat.type("scout");
    Unit* factory = nullptr;

    Works() {
        const auto ready = [](std::int64_t on) {
            return test::Code{PushConst, 5, PushConst, on, SetUnitValue, Return};
        };
        UnitType& type =
            flat.scripted("works", {.scripts = {{"Activate", ready(1)},
                                                {"Deactivate", ready(0)},
                                                {"QueryBuildInfo", {PushConst, 0, PopLocal, 0, Return}}},
                                    .pieces = {"pad"}});
        type.maxVelocity = Fixed();
        type.builder = true;
        type.workerTime = 300;
        type.footprintX = type.footprintZ = 4;
        type.yardMap = std::string(16, 'y');
        type.buildOptions = {"tank", "scout"};
        tank.buildTime = scout.buildTime = 100;
        tank.hasStandingOrders = true;
        tank.orderMask = type.orderMask = 3;
        buildNavClasses(flat.world.terrain, flat.types);
        factory = &flat.add(type, 512, 512);
    }
    World& world() { return flat.world; }
    UnitFactory& state() { return world().unit(1)->factory; }
    std::size_t made() const {
        return static_cast<std::size_t>(std::ranges::count_if(flat.world.roster.units, [](const Unit& u) {
            return u.id != 1 && u.alive() && !u.underConstruction;
        }));
    }
};

TEST(Production, HandsOnWhatThePlayerSetForAllThatItMakes) {
    Works works;
    orders::attackMove(works.world(), 1, 800, 200, false);
    orders::queuePatrol(works.world(), 1, 200, 800);
    orders::setStance(works.world(), 1, 2);
    build::train(works.world(), 1, &works.tank, 2);
    works.flat.run(150);

    ASSERT_EQ(works.made(), 2U);
    EXPECT_FALSE(scriptOf(works.world(), *works.world().unit(1)).inBuildStance) << "the works rest again";
    const Unit& tank = works.world().roster.units.back();
    EXPECT_EQ(tank.health, Fixed::fromInt(tank.type->maxDamage));
    EXPECT_EQ(tank.standing.stance, 2);
    std::vector<std::pair<bool, bool>> kinds;
    for (const Order& order : tank.orders)
        if (order.base) kinds.emplace_back(order.fight, order.patrol);
    EXPECT_EQ(kinds, (std::vector<std::pair<bool, bool>>{{true, false}, {true, true}}));
}

TEST(Production, WhoIsMadeToHoldHisFireAndHisPositionStays) {
    Works works;
    orders::setStance(works.world(), 1, stance::holdsFire);
    orders::setStandingOrder(works.world(), 1, false, move_order::holds);
    build::train(works.world(), 1, &works.tank, 1);
    works.flat.run(80);
    ASSERT_EQ(works.made(), 1U);
    EXPECT_TRUE(holdsPosition(works.world().roster.units.back()));
}

TEST(Production, ChangesWithTheWishes) {
    Works works;
    World& world = works.world();
    const auto queue = [&] {
        std::string text;
        for (const UnitType* type : works.state().productionQueue) text += type->name[0];
        return text;
    };
    build::train(world, 1, &works.tank, 2);
    build::train(world, 1, &works.scout, 0);
    build::train(world, 1, &works.tank, 1);
    works.flat.run(5);
    EXPECT_EQ(queue(), "ttst") << "less than one is one";
    const std::int32_t half = works.state().childId;
    ASSERT_NE(half, 0);

    build::dequeue(world, 1, &works.tank, 2);
    EXPECT_EQ(queue(), "ts") << "the last first";
    EXPECT_EQ(works.state().childId, half);
    build::dequeue(world, 1, &works.tank, 5);
    EXPECT_EQ(queue(), "s");
    EXPECT_FALSE(world.unit(half)->alive()) << "what grows in the yard is given up with its wish";
    works.flat.run(30);
    EXPECT_EQ(world.roster.units.back().type, &works.scout);
    EXPECT_EQ(works.made(), 1U);
    EXPECT_EQ(world.roster.players[0].stats.unitCount, 2);

    build::setRepeat(world, 1, &works.scout);
    works.flat.run(120);
    EXPECT_GE(works.made(), 3U) << "again and again";
    build::setRepeat(world, 1, &works.scout);
    EXPECT_EQ(queue(), "");
    for (int i = 0; i < 300; ++i) build::train(world, 1, &works.tank, 10);
    EXPECT_EQ(works.state().productionQueue.size(), build::longestProduction);
}

TEST(Production, WaitsForWhatItNeeds) {
    struct Case {
        const char* what;
        void (*take)(Works&);
        void (*giveBack)(Works&);
    };
    const Case cases[] = {
        {"somebody in the yard", [](Works& w) { w.flat.add(w.tank, 512, 512, 1); },
         [](Works& w) { w.world().roster.units[1].health = Fixed(); }},
        {"as many units as allowed", [](Works& w) { w.world().rules.unitLimit = 1; },
         [](Works& w) { w.world().rules.unitLimit = 2; }},
        {"all the memory that scripts may have",
         [](Works& w) { w.world().scripts.unitScriptWeight += 1 << 22; },
         [](Works& w) { w.world().scripts.unitScriptWeight -= 1 << 22; }},
        {"a debt", [](Works& w) { w.factory->account.metalShortfall = 1; },
         [](Works& w) { w.world().unit(1)->account.metalShortfall = 0; }},
    };
    for (const Case& c : cases) {
        Works works;
        c.take(works);
        const std::size_t before = works.made();
        build::train(works.world(), 1, &works.scout, 1);
        works.flat.run(29);
        EXPECT_EQ(works.made(), before) << c.what;
        c.giveBack(works);
        works.flat.run(60);
        EXPECT_EQ(works.state().productionQueue.size(), 0U) << c.what;
    }
}

// A mod's tank is too wide for the yard, or too clumsy for the slope on which the factory stands.
TEST(Production, GoesOnWithTheNextOrderWhenNothingEverMakesRoomForTheFirst) {
    for (const std::int32_t width : {2, 3}) {
        Works works;
        World& world = works.world();
        works.flat.type("works").yardMap = "oyyooyyooyyooyyo";
        yardChanged(world, *works.factory);
        works.tank.footprintX = works.tank.footprintZ = width;
        works.scout.footprintX = works.scout.footprintZ = 2;
        if (width == 2) {
            std::vector<std::uint8_t> heights(64 * 64, 50);
            for (std::size_t row = 0; row < 64; ++row) heights[row * 64 + 32] = 60;
            setTerrain(world.terrain, heights, 64, 64, 0);
            works.tank.maxSlope = 9;
            works.scout.maxSlope = 10;
            buildNavClasses(world.terrain, works.flat.types);
        }
        build::train(world, 1, &works.tank, 2);
        build::train(world, 1, &works.scout, 1);
        works.flat.run(60);
        EXPECT_EQ(works.made(), 1U) << width;
        EXPECT_EQ(works.state().productionQueue.size(), 0U) << width;
    }
}

TEST(Production, DiesWithTheFactory) {
    Works works;
    build::train(works.world(), 1, &works.tank, 1);
    works.flat.run(5);
    const std::int32_t child = works.state().childId;
    works.world().unit(1)->health = Fixed();
    works.flat.run(2);
    const Unit* const left = works.world().unit(child);
    EXPECT_FALSE(left && left->alive());
}

// With the scripts, yards and doors of the game: whatever comes out must not shut the door for the next.
TEST(Production, LeavesTheYardForTheRallyPoint) {
    struct Case {
        const char *map, *factory, *product;
        float x, z, rallyX, rallyZ;
        int count, ticks;
    };
    const Case cases[] = {
        {"plainfield", "tarfac", "tarsct", 500, 300, 700, 700, 10, 2000},
        {"plainfield", "tarair", "tarftr", 500, 300, 700, 700, 4, 2500},
        {"sevenweirs", "taryrd", "tarshp", 1640, 1100, 1800, 1450, 3, 3000},
    };
    for (const Case& c : cases) {
        test::DemoMatch match(c.map);
        World& world = match.world;
        PlayerEconomy& economy = world.roster.players[0].economy;
        economy.energy = economy.metal = economy.storageOverride = 1e6f;
        const UnitType* const type = match.types.find(c.factory);
        const std::int32_t id = units::spawn(world, type, c.x, c.z, 0.0f, 0, true);
        const std::int32_t last = world.roster.units.back().id;

        net::Command command{
            .type = net::Cmd::Move, .unit = id, .x = c.rallyX, .z = c.rallyZ, .order = nullptr};
        applyCommand(world, match.types, command);
        command.type = net::Cmd::Train;
        command.param = c.count;
        command.setTypeName(c.product);
        applyCommand(world, match.types, command);
        for (int tick = 0; tick < c.ticks; ++tick) world.tick();

        int arrived = 0;
        for (const Unit& unit : world.roster.units)
            arrived += unit.id > last && distanceSq(unit.x, unit.z, Fixed::fromFloat(c.rallyX),
                                                    Fixed::fromFloat(c.rallyZ)) < 150 * 150;
        EXPECT_EQ(arrived, c.count) << c.product;
    }
}

// Searches for an army may take half a minute. The straight way to the rally point leads into the back of the
// yard, and whoever waited there for its route would keep the next one from being made.
TEST(Production, LeavesByTheDoorWhileAnArmyLooksForItsWays) {
    test::DemoMatch match("plainfield");
    World& world = match.world;
    PlayerEconomy& economy = world.roster.players[0].economy;
    economy.energy = economy.metal = economy.storageOverride = 1e6f;
    world.movement.pathService.workPerTick = 0;  // Nobody gets a route.
    const std::int32_t id = units::spawn(world, match.types.find("tarfac"), 500, 500, 0.0f, 0, true);
    orders::order(world, id, 500, 100, false);
    build::train(world, id, match.types.find("tarsct"), 3);
    int ticksInside = 0;
    for (int tick = 0; tick < 2500; ++tick) {
        world.tick();
        const Unit* const newest = world.unit(world.unit(id)->factory.lastProducedId);
        ticksInside += newest && overlap(footprintOf(*newest), footprintOf(*world.unit(id)));
    }
    EXPECT_TRUE(world.unit(id)->factory.productionQueue.empty());
    EXPECT_LT(ticksInside, 3 * 90);
}

}  // namespace
}  // namespace vh::sim
