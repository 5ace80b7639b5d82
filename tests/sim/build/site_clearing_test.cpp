#include "sim/build/site_clearing.h"

#include "sim/orders/queue.h"
#include "tests/sim/build/building_site.h"

#include <gtest/gtest.h>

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

}  // namespace
}  // namespace vh::sim::build
