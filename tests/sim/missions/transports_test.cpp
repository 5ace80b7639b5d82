
#include "demo/writers/script.h"
#include "sim/missions/cargo_orders.h"
#include "sim/missions/scripted.h"
#include "sim/orders/entry.h"
#include "sim/planes/blocking.h"
#include "sim/planes/nav_classes.h"
#include "sim/units/cargo.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "tests/support/demo_match.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>
#include <string_view>

namespace vh::sim {
namespace {

using demo::Fact, demo::Script, demo::Variable;

std::shared_ptr<const cob::File> compiled(const Script& script) {
    return std::make_shared<const cob::File>(cob::load(script.write(), "test"));
}

// Lifts what is within 80 map units, and sets it down at its side.
std::shared_ptr<const cob::File> boomScript() {
    Script script;
    const auto hook = static_cast<std::int32_t>(script.piece("hook"));
    const Variable tries = script.shared();
    script.function("TransportPickup", [&] {
        const Variable cargo = script.local();
        script.set(tries, tries + 1);
        const auto away = script.get(Fact::PlaceOfUnit, cargo) - script.get(Fact::PlaceOfPiece, -1);
        script.when(script.get(Fact::DistanceTo, away) < demo::length(80), [&] {
            script.set(Fact::Busy, 1);
            script.sleep(1000);
            script.attach(cargo, hook);
            script.set(Fact::Busy, 0);
        });
    });
    script.function("TransportDrop", [&] {
        const Variable cargo = script.local();
        script.drop(cargo);
    });
    return compiled(script);
}

struct Yard : test::FlatWorld {
    explicit Yard(PathfindingMode mode = PathfindingMode::Retail) : FlatWorld(2, 96) {
        world.rules.pathfindingMode = mode;
        UnitType& truck = type("truck");
        truck.footprintX = truck.footprintZ = 2;
        truck.canLoad = true;
        truck.transportCapacity = truck.transportSize = 2;
        truck.script = boomScript();
        truck.modelPieces = {{.offset = {demo::length(48), 0, 0}, .script = 0}};
        type("cart").modelTop = demo::length(10);
        type("cart").upright = true;
        for (const char* name : {"truck", "cart"}) type(name).turnInPlaceRate = 500;
        buildNavClasses(world.terrain, types);
        run(60);
        world.sight.exploredPlane.assign(world.sight.exploredPlane.size(), 0xFFFF);
    }

    std::int32_t put(const char* name, float x, float z, int owner = 0) {
        return add(type(name), x, z, owner).id;
    }
    Unit& unit(std::int32_t id) { return *world.unit(id); }
    void finish(std::int32_t id, int most = 3000) {
        for (int tick = 0; tick < most && !unit(id).orders.empty(); ++tick) run(1);
    }
};

TEST(Transports, TakeWhatTheyHaveRoomFor) {
    struct Case {
        const char* what;
        void (*change)(Yard&, Unit& cart, Unit& truck);
        bool taken;
    };
    const Case cases[] = {
        {"a cart", [](Yard&, Unit&, Unit&) {}, true},
        {"of somebody else", [](Yard&, Unit& cart, Unit&) { cart.owner = 1; }, false},
        {"under construction", [](Yard&, Unit& cart, Unit&) { cart.underConstruction = true; }, false},
        {"too large", [](Yard& yard, Unit&, Unit&) { yard.type("cart").footprintX = 3; }, false},
        {"a ship, into a truck", [](Yard& yard, Unit&, Unit&) { yard.type("cart").landCapable = false; },
         false},
        {"below the water", [](Yard& yard, Unit&, Unit&) { yard.world.terrain.seaLevel = 60; }, false},
        {"with one place left",
         [](Yard& yard, Unit&, Unit& truck) { embarkInto(yard.world, yard.put("cart", 500, 500), truck.id); },
         true},
        {"with none left",
         [](Yard& yard, Unit&, Unit& truck) {
             const std::int32_t id = truck.id;
             embarkInto(yard.world, yard.put("cart", 500, 500), id);
             embarkInto(yard.world, yard.put("cart", 600, 500), id);
         },
         false},
        {"with a dead one on board",
         [](Yard& yard, Unit&, Unit& truck) {
             const std::int32_t id = truck.id;
             for (const float x : {500.0f, 600.0f}) {
                 const std::int32_t other = yard.put("cart", x, 500);
                 embarkInto(yard.world, other, id);
                 yard.unit(other).deathAge = 0;
             }
         },
         true},
    };
    for (const Case& c : cases) {
        Yard yard;
        yard.world.roster.units.reserve(10);
        const std::int32_t truck = yard.put("truck", 300, 300), cart = yard.put("cart", 400, 300);
        c.change(yard, yard.unit(cart), yard.unit(truck));
        EXPECT_EQ(transports::canLoadInto(yard.world, cart, truck), c.taken) << c.what;
    }
}

TEST(Transports, FetchACartAndSetItDownElsewhere) {
    for (const PathfindingMode mode : {PathfindingMode::Retail, PathfindingMode::Rirozo}) {
        SCOPED_TRACE(static_cast<int>(mode));
        Yard yard(mode);
        const std::int32_t truck = yard.put("truck", 200, 200), cart = yard.put("cart", 700, 200);
        transports::loadInto(yard.world, cart, truck, false);
        transports::unloadAt(yard.world, truck, 700, 1000, true);
        orders::order(yard.world, cart, 1200, 200, false);
        for (int tick = 0; tick < 1500 && yard.unit(cart).carrierId == 0; ++tick) yard.run(1);
        ASSERT_EQ(yard.unit(cart).carrierId, truck);
        EXPECT_TRUE(yard.unit(cart).orders.empty()) << "it does not go where it was sent before";
        orders::order(yard.world, cart, 1200, 1000, false);

        yard.finish(truck);
        const Unit& landed = yard.unit(cart);
        EXPECT_EQ(landed.carrierId, 0);
        EXPECT_NEAR(landed.x.toFloat(), 700, 80);
        EXPECT_NEAR(landed.z.toFloat(), 1000, 80);
        yard.finish(cart);  // what it was told on board
        EXPECT_NEAR(yard.unit(cart).x.toFloat(), 1200, 16);
    }
}

TEST(Transports, SaySoWhenTheyCannotReachTheirPassengers) {
    Yard yard;
    blockCells(yard.world, {28, 0, 10, 96}, true);  // wider than the boom is long
    const std::int32_t truck = yard.put("truck", 300, 200), cart = yard.put("cart", 800, 200);
    transports::loadInto(yard.world, cart, truck, false);
    orders::order(yard.world, truck, 200, 600, true);
    std::string_view said;
    for (int tick = 0; tick < 3000 && !yard.unit(truck).orders.empty(); ++tick) {
        yard.run(1);
        if (!yard.world.output.speech.empty()) said = yard.world.output.speech.front().text;
    }
    EXPECT_EQ(said, "I can't get there");
    EXPECT_NEAR(yard.unit(truck).z.toFloat(), 600, 16) << "and goes on";
}

// A boat on board, and no water anywhere: nothing will change by trying again.
TEST(Transports, SayAtOnceThatTheirCargoCannotStandThere) {
    for (const PathfindingMode mode : {PathfindingMode::Retail, PathfindingMode::Rirozo}) {
        Yard yard(mode);
        const std::int32_t truck = yard.put("truck", 300, 300), boat = yard.put("cart", 400, 300);
        ASSERT_TRUE(embarkInto(yard.world, boat, truck));
        yard.type("cart").moveKind = MoveKind::Naval;
        transports::unloadAt(yard.world, truck, 400, 300, false);
        std::string_view said;
        int ticks = 0;
        for (; ticks < 3000 && said.empty(); ++ticks) {
            yard.run(1);
            if (!yard.world.output.speech.empty()) said = yard.world.output.speech.front().text;
        }
        EXPECT_EQ(said, "I can't get there");
        EXPECT_LT(ticks, 300);
        EXPECT_TRUE(yard.unit(truck).orders.empty());
        EXPECT_EQ(yard.unit(boat).carrierId, truck);
    }
}

TEST(Transports, WaitBeforeEachDropWhenAMissionSaysSo) {
    Yard yard;
    const std::int32_t truck = yard.put("truck", 200, 200);
    const std::int32_t carts[] = {yard.put("cart", 700, 200), yard.put("cart", 800, 200)};
    for (const std::int32_t cart : carts) {
        embarkInto(yard.world, cart, truck);
        yard.unit(cart).carrierPiece = 0;  // on the hook
    }
    for (const float z : {300.0f, 400.0f}) {
        missions::orderWait(yard.world, truck, 20, true, 0);
        transports::unloadAt(yard.world, truck, 200, z, true);
    }
    for (const std::int32_t cart : carts) {
        yard.run(550);
        ASSERT_EQ(yard.unit(cart).carrierId, truck);
        for (int tick = 0; tick < 600 && yard.unit(cart).carrierId != 0; ++tick) yard.run(1);
        EXPECT_EQ(yard.unit(cart).carrierId, 0);
    }
}

TEST(Transports, FlyAndSetDownBesideWhoStandsThere) {
    Yard yard;
    UnitType& hoist = yard.type("hoist");
    hoist.canFly = hoist.canLoad = true;
    hoist.transportCapacity = hoist.transportSize = 2;
    hoist.cruiseAlt = 100;
    hoist.maxVelocity = Fixed::fromInt(5);
    hoist.turnRate = 900;
    const std::int32_t flyer = yard.put("hoist", 200, 200), cart = yard.put("cart", 600, 200);
    yard.put("cart", 600, 1000);
    transports::loadInto(yard.world, cart, flyer, false);
    transports::unloadAt(yard.world, flyer, 600, 1000, true);
    yard.finish(flyer);
    EXPECT_EQ(yard.unit(cart).carrierId, 0);
    EXPECT_NE(yard.unit(cart).x, Fixed::fromInt(600));
    EXPECT_NEAR(yard.unit(cart).x.toFloat(), 600, 80);
    EXPECT_NEAR(yard.unit(cart).z.toFloat(), 1000, 80);
    EXPECT_EQ(yard.unit(cart).groundHeight, Fixed::fromInt(50));
}

// The shore keeps the barge away from both places: its boom has to reach them.
TEST(Transports, ABargeTakesATankToAnotherIsland) {
    test::DemoMatch match("sevenweirs");
    World& world = match.world;
    const auto put = [&](const char* type, float x, float z) {
        return units::spawn(world, match.types.find(type), x, z, 0.0f, 0, true);
    };
    const std::int32_t tank = put("tartnk", 640, 1920), barge = put("tarbar", 1100, 1990);
    transports::loadInto(world, tank, barge, false);
    transports::unloadAt(world, barge, 1600, 1700, true);
    for (int tick = 0; tick < 3000 && !world.unit(barge)->orders.empty(); ++tick) world.tick();
    const Unit& landed = *world.unit(tank);
    EXPECT_EQ(landed.carrierId, 0);
    EXPECT_NEAR(landed.x.toFloat(), 1600, 4);
    EXPECT_NEAR(landed.z.toFloat(), 1700, 4);
}

// Eight tanks in rows on a beach, of which the boom reaches the first row at most, for a barge with six
// places.
TEST(Transports, ABargeIsMetAtTheShoreAndLeftAtAnother) {
    for (const PathfindingMode mode : {PathfindingMode::Retail, PathfindingMode::Rirozo}) {
        SCOPED_TRACE(static_cast<int>(mode));
        test::DemoMatch match("sevenweirs", 2, mode);
        World& world = match.world;
        const auto put = [&](const char* type, float x, float z) {
            return units::spawn(world, match.types.find(type), x, z, 0.0f, 0, true);
        };
        const std::int32_t barge = put("tarbar", 1700, 1100);
        std::vector<std::int32_t> tanks;
        for (int i = 0; i < 8; ++i)
            tanks.push_back(
                put("tartnk", 1696 + 48 * static_cast<float>(i % 2), 784 - 64 * static_cast<float>(i / 2)));
        const auto aboard = [&] {
            return std::ranges::count_if(tanks,
                                         [&](std::int32_t id) { return world.unit(id)->carrierId != 0; });
        };
        const auto finish = [&] {
            int ticks = 0;
            for (; ticks < 6000 && !world.unit(barge)->orders.empty(); ++ticks) world.tick();
            return ticks;
        };
        for (const std::int32_t tank : tanks) transports::loadInto(world, tank, barge, true);
        EXPECT_LT(finish(), 3000) << "it does not sail round the island to the other shore";
        EXPECT_EQ(aboard(), 6);

        // A point that the boom does not reach from any water.
        for (int i = 0; i < 6; ++i) transports::unloadAt(world, barge, 1824, 600, i > 0);
        EXPECT_LT(finish(), 6000);
        EXPECT_EQ(aboard(), 0);
    }
}

// It comes from the other end of the map, and the walker would be dead by then.
TEST(Transports, NobodyWaitsForABargeInASeaThatHurts) {
    test::DemoMatch match("sevenweirs");
    World& world = match.world;
    world.rules.waterDamage = 10;
    const std::int32_t barge = units::spawn(world, match.types.find("tarbar"), 2900, 2500, 0.0f, 0, true),
                       walker = units::spawn(world, match.types.find("tarwlk"), 2096, 608, 0.0f, 0, true);
    transports::loadInto(world, walker, barge, false);
    for (int tick = 0; tick < 3000 && !world.unit(barge)->orders.empty(); ++tick) world.tick();
    ASSERT_TRUE(world.unit(walker));
    EXPECT_EQ(world.unit(walker)->carrierId, barge);
    EXPECT_GT(world.unit(walker)->health, Fixed::fromInt(300));
}

// The boom does not reach the patrol, so it has to come down to the shore.
TEST(Transports, APatrolGoesOnUntilItsBargeIsThere) {
    for (const bool sinks : {false, true}) {
        test::DemoMatch match("sevenweirs");
        World& world = match.world;
        const std::int32_t barge = units::spawn(world, match.types.find("tarbar"), 1700, 1300, 0.0f, 0, true),
                           tank = units::spawn(world, match.types.find("tartnk"), 1696, 650, 0.0f, 0, true);
        orders::patrolTo(world, tank, 1800, 620, false);
        transports::loadInto(world, tank, barge, false);
        for (int tick = 0; tick < 90; ++tick) world.tick();
        if (sinks) world.unit(barge)->health = Fixed();
        for (int tick = 0; tick < 1500; ++tick) world.tick();
        EXPECT_EQ(world.unit(tank)->carrierId, sinks ? 0 : barge);
        EXPECT_EQ(world.unit(tank)->orders.empty(), !sinks);
    }
}

// The barge has called it down to the shore when it is sunk, is sent elsewhere, or has filled up.
TEST(Transports, WhoeverIsCalledInVainGoesBackToHisOrders) {
    enum class Ends { Sunk, SentAway, Full };
    for (const PathfindingMode mode : {PathfindingMode::Retail, PathfindingMode::Rirozo})
        for (const Ends how : {Ends::Sunk, Ends::SentAway, Ends::Full}) {
            SCOPED_TRACE(testing::Message() << static_cast<int>(mode) << ' ' << static_cast<int>(how));
            test::DemoMatch match("sevenweirs", 2, mode);
            World& world = match.world;
            const auto put = [&](const char* type, float x, float z) {
                return units::spawn(world, match.types.find(type), x, z, 0.0f, 0, true);
            };
            const std::int32_t barge = put("tarbar", 1700, 1100), tank = put("tartnk", 1696, 650);
            orders::patrolTo(world, tank, 1800, 620, false);
            orders::patrolTo(world, tank, 1600, 620, true);
            transports::loadInto(world, tank, barge, false);
            const auto isCalled = [&] { return currentOf(*world.unit(tank)).carrierId == barge; };
            for (int tick = 0; tick < 900 && !isCalled(); ++tick) world.tick();
            ASSERT_TRUE(isCalled());

            if (how == Ends::Sunk) world.unit(barge)->health = Fixed();
            if (how == Ends::SentAway) orders::order(world, barge, 1700, 1300, false);
            for (int i = 0; how == Ends::Full && i < 6; ++i)
                embarkInto(world, put("tartnk", 1500 + 48 * static_cast<float>(i), 620), barge);
            for (int tick = 0; tick < 900; ++tick) world.tick();
            const Unit& back = *world.unit(tank);
            EXPECT_EQ(back.carrierId, 0);
            ASSERT_FALSE(back.orders.empty());
            EXPECT_TRUE(currentOf(back).patrol);
            EXPECT_NEAR(back.z.toFloat(), 620, 60);
        }
}

TEST(Transports, OfTwoBargesThatFetchTheSameTanksNeitherCallsBackWhoIsOnBoardOfTheOther) {
    for (const int waterDamage : {0, 1}) {
        SCOPED_TRACE(waterDamage);
        test::DemoMatch match("sevenweirs");
        World& world = match.world;
        world.rules.waterDamage = waterDamage;
        const std::vector<std::int32_t> barges = match.addRows("tarbar", 2, 2, 1650, 1100, 130),
                                        tanks = match.addRows("tartnk", 10, 2, 1696, 528, 64);
        for (const std::int32_t barge : barges)
            for (const std::int32_t tank : tanks) transports::loadInto(world, tank, barge, true);
        const auto isDone = [&](std::int32_t barge) { return world.unit(barge)->orders.empty(); };
        for (int tick = 0; tick < 6000 && !std::ranges::all_of(barges, isDone); ++tick) world.tick();
        for (const std::int32_t tank : tanks) {
            EXPECT_NE(world.unit(tank)->carrierId, 0);
            EXPECT_TRUE(world.unit(tank)->orders.empty());
        }
    }
}

}  // namespace
}  // namespace vh::sim
