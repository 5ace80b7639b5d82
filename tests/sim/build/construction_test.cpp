#include "sim/build/construction.h"

#include "sim/commands/commands.h"
#include "sim/commands/queue_edits.h"
#include "sim/orders/entry.h"
#include "sim/planes/blocking.h"
#include "sim/types/type_registry.h"
#include "tests/sim/build/building_site.h"

#include <gtest/gtest.h>
#include <string_view>

namespace vh::sim::build {
namespace {

using test::BuildingSite;

TEST(Construction, TakesAsLongAsTheWorkDividesIntoWholeSteps) {
    for (const auto& [buildTime, expected] : {std::pair{300.0f, 101}, {1000.0f, 334}}) {
        BuildingSite site;
        site.type("house").buildTime = buildTime;
        const std::int32_t truck = site.add(site.type("truck"), 200, 200).id;
        site.build(truck, 408, 200);
        site.ticksUntil([&] { return site.houseAt(408, 200) != 0; });
        const std::int32_t house = site.houseAt(408, 200);
        ASSERT_NE(house, 0) << "the site was never reached";
        EXPECT_EQ(site.ticksUntil([&] { return !site.world.unit(house)->underConstruction; }), expected);
        EXPECT_EQ(site.world.unit(house)->health, Fixed::fromInt(1000));
        EXPECT_TRUE(site.world.unit(truck)->orders.empty());
    }
}

TEST(Construction, ABuilderGoesFromSiteToSite) {
    BuildingSite site;
    const std::int32_t truck = site.add(site.type("truck"), 200, 200).id;
    for (const float x : {408.0f, 456.0f, 504.0f}) site.build(truck, x, 200);
    site.ticksUntil([&] { return site.world.unit(truck)->orders.empty(); });
    for (const float x : {408.0f, 456.0f, 504.0f}) {
        const Unit* const house = site.world.unit(site.houseAt(x, 200));
        EXPECT_TRUE(house && !house->underConstruction) << x;
    }
}

TEST(Construction, TwoBuildersTakeHalfTheTime) {
    BuildingSite site;
    site.type("house").buildTime = 1000;
    const std::int32_t truck = site.add(site.type("truck"), 300, 200).id,
                       helper = site.add(site.type("truck"), 500, 200).id;
    site.build(truck, 408, 200);
    site.ticksUntil([&] { return site.houseAt(408, 200) != 0; });
    const std::int32_t house = site.houseAt(408, 200);
    assist(site.world, helper, house, false);
    site.ticksUntil([&] { return site.world.unit(helper)->work.workedThisTick; });
    const float left = site.world.unit(house)->site.buildLeft;
    site.run(50);
    EXPECT_NEAR(left - site.world.unit(house)->site.buildLeft, 50 * 2 * 0.003f, 1e-4f);
    site.ticksUntil([&] { return !site.world.unit(house)->underConstruction; });
    site.run(1);
    EXPECT_TRUE(site.world.unit(helper)->orders.empty());
    EXPECT_EQ(site.world.unit(helper)->work.buildTarget, 0);
}

TEST(Construction, ABuilderThatIsCalledAwayComesBackToItsFrame) {
    BuildingSite site;
    const std::int32_t truck = site.add(site.type("truck"), 300, 200).id;
    site.build(truck, 408, 200);
    site.ticksUntil([&] { return site.houseAt(408, 200) != 0; });
    site.run(20);
    const std::int32_t house = site.houseAt(408, 200);
    commands::insertOrderFront(site.world, truck, false,
                               [&] { orders::order(site.world, truck, 200, 400, true); });
    site.ticksUntil([&] { return site.world.unit(truck)->z > Fixed::fromInt(380); });
    site.ticksUntil([&] { return site.world.unit(truck)->orders.empty(); });
    EXPECT_EQ(site.houseAt(408, 200), house);
    EXPECT_FALSE(site.world.unit(house)->underConstruction);
}

TEST(Construction, AFrameWaitsForABuilderThatIsParalysed) {
    for (const int workTicks : {0, 3}) {
        BuildingSite site;
        const std::int32_t truck = site.add(site.type("truck"), 300, 200).id;
        site.build(truck, 408, 200);
        site.ticksUntil([&] { return site.houseAt(408, 200) != 0; });
        site.run(workTicks);
        const std::int32_t house = site.houseAt(408, 200);
        site.world.unit(truck)->paralysisTicks = 1800;
        site.run(2000);
        ASSERT_EQ(site.houseAt(408, 200), house) << workTicks;
        EXPECT_FALSE(site.world.unit(house)->underConstruction);
    }
}

TEST(Construction, UnitsLeaveTheSiteIfTheyHaveNothingElseToDo) {
    enum Who { Idle, Paralysed, Enemy };
    for (const Who who : {Idle, Paralysed, Enemy}) {
        BuildingSite site;
        const std::int32_t truck = site.add(site.type("truck"), 200, 200).id;
        site.build(truck, 408, 200);
        site.build(truck, 408, 408);
        const std::int32_t tank = site.add(site.type("tank"), 400, 200, who == Enemy ? 1 : 0).id;
        if (who == Paralysed) site.world.unit(tank)->paralysisTicks = 5000;
        site.ticksUntil([&] { return site.houseAt(408, 408) != 0; });
        EXPECT_EQ(site.houseAt(408, 200) != 0, who == Idle) << who;
        EXPECT_NE(site.houseAt(408, 408), 0) << "the builder waits for ever";
    }
}

TEST(Construction, ACancelledFrameGoesUnlessItHasBeenWorkedOn) {
    for (const int workTicks : {0, 5}) {
        BuildingSite site;
        const std::int32_t truck = site.add(site.type("truck"), 300, 200).id;
        site.build(truck, 408, 200);
        site.ticksUntil([&] { return site.houseAt(408, 200) != 0; });
        site.run(workTicks);
        cancelBuilds(site.world, truck);
        EXPECT_EQ(site.houseAt(408, 200) != 0, workTicks != 0);
        EXPECT_TRUE(site.world.unit(truck)->orders.empty());
        site.run(1);
        EXPECT_EQ(site.world.roster.players[0].stats.unitCount, workTicks != 0 ? 2 : 1);
        EXPECT_EQ(site.world.terrain.blockOverlay[12 * 64 + 25] != 0, workTicks != 0);
    }
}

TEST(Construction, EndsWithACommandThatTakesItsPlace) {
    struct Case {
        net::Cmd command;
        std::uint8_t flags;
        bool goesOn;
    };
    for (const Case& c : {Case{net::Cmd::Move, net::queueReplace, false},
                          {net::Cmd::Move, net::queueAppend, true},
                          {net::Cmd::Move, net::queueFront, false},
                          {net::Cmd::Stop, net::queueReplace, false},
                          {net::Cmd::Build, net::queueReplace, true}}) {  // of what nobody knows
        BuildingSite site;
        const std::int32_t truck = site.add(site.type("truck"), 300, 200).id;
        site.build(truck, 408, 200);
        site.ticksUntil([&] { return site.houseAt(408, 200) != 0; });
        applyCommand(site.world, TypeRegistry(),
                     {.type = c.command, .unit = truck, .x = 100, .z = 100, .flags = c.flags, .order = {}});
        site.run(5);
        EXPECT_EQ(site.world.unit(truck)->work.buildTarget != 0, c.goesOn) << static_cast<int>(c.command);
    }
}

TEST(Construction, SaysSoWhenASiteCannotBeReached) {
    BuildingSite site;
    blockCells(site.world, {20, 0, 1, 64}, true);
    const std::int32_t truck = site.add(site.type("truck"), 100, 200).id;
    site.build(truck, 600, 200);
    site.build(truck, 200, 200);
    std::string_view said;
    site.ticksUntil([&] {
        if (!site.world.output.speech.empty()) said = site.world.output.speech.front().text;
        return site.houseAt(200, 200) != 0;
    });
    EXPECT_EQ(said, "I can't reach the construction site");
    EXPECT_NE(site.houseAt(200, 200), 0) << "and goes on with its next order";
    EXPECT_FALSE(buildSiteReachable(site.world, truck, site.type("house"), 600, 200));
    EXPECT_TRUE(buildSiteReachable(site.world, truck, site.type("house"), 344, 200)) << "over the wall";
}

// A frame that is left half built gives back its metal, bit by bit.
TEST(Decay, TakesAFrameApartInStepsAfterAWhile) {
    BuildingSite site;
    UnitType& house = site.type("house");
    house.buildTime = 1000;
    house.buildCostEnergy = 2000;
    house.buildCostMetal = 500;
    const std::int32_t id = site.add(house, 408, 200, 0, false).id;
    Unit& frame = *site.world.unit(id);
    frame.site.buildStarted = frame.site.siteWorkedLate = true;
    frame.site.buildLeft = 0.5f;
    frame.health = Fixed::fromInt(500);
    site.run(1);

    EXPECT_EQ(site.ticksUntil([&] { return frame.health < Fixed::fromInt(500); }), 30);
    EXPECT_EQ(frame.health, Fixed::fromInt(495));
    EXPECT_EQ(site.ticksUntil([&] { return frame.health < Fixed::fromInt(495); }), 11);
    float& metal = site.world.roster.players[0].economy.metal = 0;
    site.ticksUntil([&] { return !frame.alive(); });
    EXPECT_EQ(site.world.clock.tick, 61U + 1020U);
    site.run(30);
    EXPECT_NEAR(metal, 250, 0.1f);
}

TEST(Decay, BeginsLateWhereNobodyHasWorkedYet) {
    BuildingSite site;
    site.type("house").buildCostEnergy = 2000;
    Unit& frame = site.add(site.type("house"), 408, 200, 0, false);
    site.run(330);
    EXPECT_TRUE(frame.alive());
    site.run(1);
    EXPECT_FALSE(frame.alive());
}

}  // namespace
}  // namespace vh::sim::build
