#include "sim/orders/entry.h"
#include "sim/planes/placement.h"
#include "tests/support/demo_match.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

// Hills, trees, a narrow ford and each other in the way. Those whom the others shut in give up, as units do
// who see no way; the player sends them again when there is room.
TEST(Ford, ACompanyGetsAcrossToItsPlaces) {
    test::DemoMatch match("alderbrook");
    World& world = match.world;
    world.roster.players[1].team = world.roster.players[0].team;  // they are not to fight
    const std::vector<std::int32_t> ids = match.addRows("tartnk", 50, 10, 600, 300, 64);
    const std::vector<GroupSpot> spots = match.send(ids, 1500, 1300);
    const auto rest = [&](int most) {
        const auto isBusy = [&](std::int32_t id) { return !world.unit(id)->orders.empty(); };
        for (int tick = 0; tick < most && std::ranges::any_of(ids, isBusy); ++tick) world.tick();
    };
    rest(4500);
    int again = 0;
    for (std::size_t i = 0; i < ids.size(); ++i) {
        if (match.onTheBankOf(1, *world.unit(ids[i]))) continue;
        orders::order(world, ids[i], spots[i].x.toFloat(), spots[i].z.toFloat(), false);
        ++again;
    }
    EXPECT_LE(again, 10);
    rest(4500);
    for (std::size_t i = 0; i < ids.size(); ++i) {
        const Unit& unit = *world.unit(ids[i]);
        EXPECT_TRUE(match.onTheBankOf(1, unit))
            << "tank " << i << " at " << unit.x.floorInt() << ", " << unit.z.floorInt() << " for "
            << spots[i].x.floorInt() << ", " << spots[i].z.floorInt();
        EXPECT_TRUE(unit.orders.empty());
    }
}

}  // namespace
}  // namespace vh::sim
