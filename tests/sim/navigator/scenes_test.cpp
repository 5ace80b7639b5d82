#include "tests/support/navigator/scenes.h"

#include "sim/navigator/bodies/vertex.h"
#include "sim/navigator/ground/planes.h"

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
    ASSERT_LT(scene.runUntil(3000, isStalled), 3000);

    for (const std::int32_t id : oncoming) scene.kill(id);
    scene.runUntilIdle(scene.now() + 4000);
    EXPECT_EQ(scene.arrived(stream), 90) << scene.reasonsNow();
}

TEST(VertexProbe, StopsAtACellInSightWhoseSuccessorIsNot) {
    NavScene scene;
    World& world = scene.world;
    int corners = 0;
    scene.afterTick.push_back([&] {
        if (scene.now() % 300 != 0) return;
        for (const Member& member : world.navigator->core.members) {
            const Group& group = world.navigator->core.groups[member.groupId];
            const Field* const field = world.navigator->routes.field(group.field);
            if (!field || !field->complete || field->cellAt(scene.cellOf(member.unit)) == kUnreached)
                continue;
            const Unit& unit = scene.unit(member.unit);
            const Plane& ground = plane(world, group.plane);
            const Vertex found = vertexProbe(world, unit, member, group, ground, *field);
            const auto sees = [&](std::size_t i) {
                return canSee(world, unit, group, ground, found.chain[i]);
            };
            EXPECT_TRUE(found.lastSeen == 0 || sees(found.lastSeen));
            EXPECT_TRUE(found.lastSeen + 1 == found.chain.size() || !sees(found.lastSeen + 1));
            corners += found.outcome == Vertex::Outcome::Corner;
        }
    });
    test::scenes::nearGapCloses(scene);
    EXPECT_GT(corners, 100);
}

}  // namespace
}  // namespace vh::sim::nav
