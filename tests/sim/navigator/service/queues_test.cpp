/*
 * Sends 300 tanks towards a wall with two fords and notes in each tick which of them stand in the
 * southern one. The army has to be across in time, and more than a quarter of it by that ford.
 */
#include "tests/support/navigator/scene.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <vector>

namespace vh::sim::nav {
namespace {

// The whole army stands close together, and hardly any of it is nearer to the other ford.
TEST(Queues, AnArmyThatStandsBeforeOneFordTakesTheOtherAsWell) {
    test::NavScene scene;
    scene.wall(124, 131, {{80, 85}, {160, 165}});
    const test::Army tanks = scene.addArmy(scene.tank(), 300, 18, {66, 64});
    scene.send(tanks, {190, 110});
    const auto beyond = [](const Cell cell) { return cell.x >= 132; };
    // A flag stays set once its tank was seen in the ford, so the count at the end covers the
    // whole crossing.
    std::vector<bool> bySouth(tanks.size());
    scene.afterTick.push_back([&] {
        for (std::size_t i = 0; i < tanks.size(); ++i)
            if (const Cell cell = scene.cellOf(tanks[i]); cell.z >= 160 && !beyond(cell) && cell.x >= 124)
                bySouth[i] = true;
    });
    const auto areAcross = [&] {
        return std::ranges::all_of(tanks, [&](std::int32_t id) { return beyond(scene.cellOf(id)); });
    };
    EXPECT_LT(scene.runUntil(8000, areAcross), 3500);
    EXPECT_GT(std::ranges::count(bySouth, true), 75);
}

}  // namespace
}  // namespace vh::sim::nav
