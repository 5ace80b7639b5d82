/*
 * Checks how journeys come to an end: in a crowd, behind a stranger or an enemy, out of a pocket
 * and round a rock. Each test closes some ground, sends an army, runs the scene until it is idle,
 * and then asks whether the units have arrived or have dropped their orders.
 */
#include "sim/world/navigator/navigator_state.h"
#include "tests/support/navigator/scene.h"

#include <gmock/gmock.h>
#include <set>

namespace vh::sim::nav {
namespace {

using test::Army;
using test::NavScene;

// Each look at the whole crowd takes milliseconds, and in some ticks a hundred of it settle.
TEST(Ending, ThoseWhoArriveDoNotHaveTheirCrowdMeasuredAnew) {
    NavScene scene;
    Army army;
    for (const Cell corner : {Cell{20, 100}, Cell{200, 100}, Cell{100, 20}, Cell{100, 200}})
        std::ranges::copy(scene.addArmy(scene.tank(), 100, 10, corner), std::back_inserter(army));
    std::set<std::int32_t> sizes;
    scene.afterTick.push_back([&] {
        for (const Group& group : scene.world.navigator->core.groups)
            for (const auto& [cell, bound] : group.packBounds) sizes.insert(bound.members);
    });
    scene.send(army, {128, 128});
    scene.runUntilIdle(6000);
    scene.expectArrived(army);
    EXPECT_THAT(scene.faults(), testing::IsEmpty());
    // The set holds each size a crowd was ever measured with. A second measurement after some had
    // settled would add a number below 400.
    EXPECT_THAT(sizes, testing::ElementsAre(400));
}

TEST(Ending, AFewUnitsDoNotArriveBehindAStrangerWhoBarsTheirWay) {
    NavScene scene;
    scene.wall(90, 119, {{50, 51}});
    scene.place(scene.tank(), {104, 50});
    const Army army = scene.addArmy(scene.tank(), 4, 4, {92, 50});
    scene.send(army, {118, 51});
    scene.runUntilIdle(3000);
    scene.expectArrived(army);
    EXPECT_THAT(scene.faults(), testing::IsEmpty());
}

TEST(Ending, AFewUnitsGiveUpBehindAnEnemyWhoClosesTheOnlyWay) {
    NavScene scene;
    scene.wall(90, 95, {{50, 51}});
    // The last argument makes this tank an enemy, who does not step aside. The army therefore ends
    // with no orders left instead of arriving.
    scene.place(scene.tank(), {92, 50}, 1);
    const Army army = scene.addArmy(scene.tank(), 4, 4, {70, 50});
    scene.send(army, {99, 51});
    scene.runUntilIdle(2400);
    EXPECT_TRUE(
        std::ranges::all_of(army, [&](std::int32_t id) { return scene.world.unit(id)->orders.empty(); }));
}

TEST(Ending, AUnitThatWasSetDownInAPocketGetsOutByACorner) {
    NavScene scene;
    scene.close({40, 40, 60, 60});
    scene.open({50, 50, 51, 51});
    // The two open squares have only the cell 51, 51 in common, so the way out leads diagonally;
    // straight on, the ground is closed on both sides.
    scene.open({51, 51, 60, 60});
    const Army tank{scene.place(scene.tank(), {50, 50})};
    scene.send(tank, {90, 80});
    scene.runUntilIdle(1200);
    scene.expectArrived(tank);
    EXPECT_THAT(scene.faults(), testing::IsEmpty());
}

TEST(Ending, AUnitWhosePlaceLiesBehindARockGoesRoundItOnce) {
    NavScene scene;
    // The rock begins one row below the goal, so places around the goal lie behind it.
    scene.close({125, 129, 129, 136});
    const Army army = scene.addArmy(scene.tank(), 6, 3, {90, 124});
    scene.send(army, {128, 128});
    EXPECT_LT(scene.runUntilIdle(1000), 500) << "the field leads back to the point of the command";
    scene.expectArrived(army);
    EXPECT_THAT(scene.faults(), testing::IsEmpty());
}

}  // namespace
}  // namespace vh::sim::nav
