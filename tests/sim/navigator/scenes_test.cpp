/*
 * Plays each scene from navScenes() as a test case of its own on a fresh NavScene, and fails with
 * the reasons gathered so far if the scene reports faults. One more test is written out here: a
 * long stream of tanks meets a small oncoming group at a gap three rows wide.
 */
#include "tests/support/navigator/scenes.h"

#include "sim/world/navigator/navigator_state.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <string>

namespace vh::sim::nav {
namespace {

using test::NamedScene;
using test::NavScene;

struct Scenes : testing::TestWithParam<NamedScene> {};

// When one fails, bench_navigator_scenes --fifth draws what happened.
TEST_P(Scenes, MeetTheirFigures) {
    NavScene scene({}, 5);
    GetParam().play(scene);
    EXPECT_THAT(scene.faults(), testing::IsEmpty()) << scene.reasonsSoFar();
}

INSTANTIATE_TEST_SUITE_P(Navigator, Scenes,
                         testing::ValuesIn(test::navScenes().begin(), test::navScenes().end()),
                         [](const auto& each) { return std::string(each.param.name); });

TEST(Admission, AStreamGoesOnWhenThoseItWasStoppedForAreGone) {
    NavScene scene;
    scene.wall(126, 129, {{125, 127}});
    const test::Army stream = scene.addArmy(scene.tank(), 90, 30, {30, 122});
    const test::Army oncoming = scene.addArmy(scene.tank(), 8, 4, {175, 140});
    scene.send(stream, {200, 100});
    scene.send(oncoming, {60, 128});
    const auto isStalled = [&] {
        return std::ranges::any_of(scene.world.navigator->openings.list, &Opening::stalled);
    };
    // The opening has to stall before the limit, or the rest would show nothing about a stream
    // that was stopped.
    ASSERT_LT(scene.runUntil(3000, isStalled), 3000);

    for (const std::int32_t id : oncoming) scene.kill(id);
    scene.runUntilIdle(scene.now() + 4000);
    EXPECT_EQ(scene.arrived(stream), 90) << scene.reasonsNow();
}

}  // namespace
}  // namespace vh::sim::nav
