#include "sim/build/site_clearing.h"

#include "sim/orders/entry.h"
#include "sim/orders/queue.h"
#include "sim/orders/wards.h"
#include "tests/sim/build/building_site.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <vector>

namespace vh::sim::build {
namespace {

using test::BuildingSite;

Fixed at(std::int32_t x) { return Fixed::fromInt(x); }

// The site covers 384 to 432 on both axes. A tank goes 24 + 16 beyond it, and the middle of each side comes
// before what lies beside it.
TEST(SiteClearing, SendsUnitsToTheNearestPlaceAwayFromTheBuilder) {
    struct Case {
        std::int32_t builderX, builderZ, tankX, tankZ, toX, toZ;
    };
    for (const Case& c : {Case{600, 408, 390, 408, 344, 408},
                          {200, 408, 390, 408, 390, 344},
                          {408, 200, 408, 390, 344, 390}}) {
        BuildingSite site;
        const Unit& truck =
            site.add(site.type("truck"), static_cast<float>(c.builderX), static_cast<float>(c.builderZ));
        const std::int32_t truckId = truck.id;
        const std::int32_t tank =
            site.add(site.type("tank"), static_cast<float>(c.tankX), static_cast<float>(c.tankZ)).id;
        site.run(1);
        clearBuildSite(site.world, *site.world.unit(truckId), &site.type("house"), at(408), at(408));
        const std::vector<Order>& orders = site.world.unit(tank)->orders;
        ASSERT_EQ(orders.size(), 1U);
        EXPECT_EQ(orders[0].moveGoalX, at(c.toX));
        EXPECT_EQ(orders[0].moveGoalZ, at(c.toZ));
    }
}

TEST(SiteClearing, NoTwoUnitsGoToOnePlaceAndWhoStandsInAGapOfTheYardStays) {
    BuildingSite site;
    site.type("house").yardMap = "ooooooo..";
    const std::int32_t truck = site.add(site.type("truck"), 700, 408).id;
    const std::int32_t left = site.add(site.type("tank"), 400, 400).id,
                       same = site.add(site.type("tank"), 400, 400).id;
    site.type("scout").footprintX = site.type("scout").footprintZ = 1;
    const std::int32_t inGap = site.add(site.type("scout"), 424, 424).id;
    site.run(1);
    clearBuildSite(site.world, *site.world.unit(truck), &site.type("house"), at(408), at(408));
    EXPECT_TRUE(site.world.unit(inGap)->orders.empty());
    const Order &one = site.world.unit(left)->orders.at(0), &other = site.world.unit(same)->orders.at(0);
    EXPECT_GE(std::max(std::abs(one.moveGoalX.floorInt() - other.moveGoalX.floorInt()),
                       std::abs(one.moveGoalZ.floorInt() - other.moveGoalZ.floorInt())),
              32);
}

// In a crowd the way to the place can close again. The player's own orders are left alone.
TEST(SiteClearing, AsksWhoeverIsStuckOnHisWayOutAgain) {
    for (const bool wasAsked : {true, false}) {
        BuildingSite site;
        const std::int32_t truck = site.add(site.type("truck"), 700, 408).id;
        const std::int32_t tank = site.add(site.type("tank"), 390, 408).id;
        const auto clear = [&] {
            clearBuildSite(site.world, *site.world.unit(truck), &site.type("house"), at(408), at(408));
            return site.world.unit(tank)->orders.at(0).moveGoalZ;
        };
        site.run(1);
        if (!wasAsked) orders::order(site.world, tank, 344, 408, false);
        ASSERT_EQ(clear(), at(408));
        site.world.unit(tank)->paralysisTicks = 200;
        site.add(site.type("tank"), 344, 408, 1);
        site.run(100);
        site.world.unit(tank)->paralysisTicks = 0;
        EXPECT_EQ(clear() != at(408), wasAsked);
        EXPECT_EQ(site.world.unit(tank)->orders.size(), 1U);
    }
}

// Shoulder to shoulder: the border of the site is full as well, and those in the middle have to wait until
// others have gone. In a large army that takes far longer than a builder waits for somebody who stays.
TEST(SiteClearing, AHouseComesToStandInTheMiddleOfAnArmy) {
    struct Case {
        PathfindingMode mode;
        int half, house, ticks;
    };
    for (const Case& c :
         {Case{PathfindingMode::Retail, 5, 3, 600}, Case{PathfindingMode::Rirozo, 5, 3, 1500},
          Case{PathfindingMode::Retail, 10, 3, 600}, Case{PathfindingMode::Rirozo, 10, 3, 1800},
          Case{PathfindingMode::Retail, 10, 13, 2400}, Case{PathfindingMode::Rirozo, 10, 13, 2700}}) {
        BuildingSite site;
        site.world.rules.pathfindingMode = c.mode;
        site.type("house").footprintX = site.type("house").footprintZ = c.house;
        for (int row = -c.half; row <= c.half; ++row)
            for (int column = -c.half; column <= c.half; ++column)
                site.add(site.type("tank"), static_cast<float>(512 + 32 * column),
                         static_cast<float>(512 + 32 * row));
        const std::int32_t truck =
            site.add(site.type("truck"), static_cast<float>(512 + 32 * (c.half + 1)), 512).id;
        site.type("truck").buildDistance = 40 * c.half;
        site.run(60);
        site.build(truck, 520, 520);
        EXPECT_LT(site.ticksUntil([&] { return site.houseAt(520, 520) != 0; }, c.ticks), c.ticks)
            << static_cast<int>(c.mode) << ' ' << c.half << ' ' << c.house;
    }
}

// The one's site is the nearest free ground for those who leave the other's.
TEST(SiteClearing, NeighboursDoNotSendAnArmyToEachOthersSites) {
    BuildingSite site;
    site.type("house").footprintX = site.type("house").footprintZ = 4;
    site.type("truck").buildDistance = 600;
    for (int row = -10; row <= 10; ++row)
        for (int column = -10; column <= 10; ++column)
            site.add(site.type("tank"), static_cast<float>(512 + 32 * column),
                     static_cast<float>(512 + 32 * row));
    std::vector<std::int32_t> trucks;
    for (int i = 0; i < 4; ++i)
        trucks.push_back(site.add(site.type("truck"), 880, static_cast<float>(464 + 32 * i)).id);
    site.run(60);
    int begun = 0;
    for (int i = 0; i < 4; ++i)
        site.build(trucks[static_cast<std::size_t>(i)], static_cast<float>(480 + 64 * (i % 2)),
                   static_cast<float>(480 + 64 * (i / 2)));
    site.run(3600);
    for (int i = 0; i < 4; ++i)
        begun +=
            site.houseAt(static_cast<float>(480 + 64 * (i % 2)), static_cast<float>(480 + 64 * (i / 2))) != 0;
    EXPECT_EQ(begun, 4);
}

// They would gather round the builder again, and so on the site, before the last of them has left it.
TEST(SiteClearing, GuardsStayOffTheSiteOfTheirWard) {
    for (const PathfindingMode mode : {PathfindingMode::Retail, PathfindingMode::Rirozo}) {
        BuildingSite site;
        site.world.rules.pathfindingMode = mode;
        site.type("house").footprintX = site.type("house").footprintZ = 9;
        const std::int32_t truck = site.add(site.type("truck"), 520, 520).id;
        for (int i = 0; i < 48; ++i) {
            const int row = i / 8;
            const std::int32_t guard = site.add(site.type("tank"), static_cast<float>(400 + 32 * (i % 8)),
                                                static_cast<float>((row < 3 ? 400 : 464) + 32 * row))
                                           .id;
            orders::guard(site.world, guard, truck, false);
        }
        site.run(200);
        site.build(truck, 520, 520);
        EXPECT_LT(site.ticksUntil([&] { return site.houseAt(520, 520) != 0; }), 2000)
            << static_cast<int>(mode);
    }
}

// Of the builders that wait for one site only a few ask.
TEST(SiteClearing, AnotherBuilderAsksWhenTheFirstNoLongerCan) {
    BuildingSite site;
    std::vector<std::int32_t> trucks;
    for (int i = 0; i < 6; ++i)
        trucks.push_back(
            site.add(site.type("truck"), i % 2 == 0 ? 600 : 440, static_cast<float>(488 + 32 * (i / 2))).id);
    for (const std::int32_t truck : trucks) site.build(truck, 520, 520);
    site.add(site.type("tank"), 520, 520).paralysisTicks = 500;
    site.run(400);
    const Unit& last = *site.world.unit(trucks.back());
    ASSERT_NE(askedByOthers(site.world, last, last.orders.at(0)), nullptr);
    for (const std::int32_t truck : trucks)
        if (truck != last.id) site.world.unit(truck)->paralysisTicks = 2000;
    EXPECT_LT(site.ticksUntil([&] { return site.houseAt(520, 520) != 0; }, 400), 400);
}

// Who is on the site decides how long a builder waits before he goes on with his next order.
TEST(SiteClearing, WaitsLongerForTheOwnUnitsThanForOthers) {
    for (const int owner : {0, 1}) {
        BuildingSite site;
        const std::int32_t truck = site.add(site.type("truck"), 600, 520).id;
        site.build(truck, 520, 520);
        site.build(truck, 680, 520);
        Unit& guest = site.add(site.type("tank"), 520, 520, owner);
        guest.paralysisTicks = 600;  // so that it cannot go
        EXPECT_LT(site.ticksUntil([&] { return site.houseAt(520, 520) != 0 || site.houseAt(680, 520) != 0; }),
                  1000);
        EXPECT_EQ(site.houseAt(520, 520) != 0, owner == 0);
    }
}

// An enemy who crosses the site while the own units still leave it takes no building away.
TEST(SiteClearing, OutlastsWhoeverPassesBy) {
    BuildingSite site;
    const std::int32_t truck = site.add(site.type("truck"), 600, 520).id;
    site.build(truck, 520, 520);
    site.build(truck, 680, 520);
    site.add(site.type("tank"), 536, 520).paralysisTicks = 600;
    site.run(450);
    const std::int32_t passer = site.add(site.type("tank"), 504, 520, 1).id;
    site.run(60);
    orders::order(site.world, passer, 504, 200, false);
    site.ticksUntil([&] { return site.houseAt(520, 520) != 0 || site.houseAt(680, 520) != 0; });
    EXPECT_NE(site.houseAt(520, 520), 0);
}

}  // namespace
}  // namespace vh::sim::build
