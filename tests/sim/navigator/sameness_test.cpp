/*
 * Plays whole scenes to check that the navigator's results do not depend on how its work is spread
 * out. The first test adds twins of the running scene at awkward moments, such as halfway through
 * a plane or a field, and expects no faults at the end. The second plays the same scenes on a
 * small budget and without route plans.
 */
#include "sim/world/navigator/navigator_state.h"
#include "tests/support/navigator/scenes.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace vh::sim::nav {
namespace {

using test::NavScene;
namespace scenes = test::scenes;

bool isBuildingField(const Navigator& nav) {
    // A field of version 0 does not count as being built.
    for (const Field& field : nav.routes.fields)
        if (!field.complete && field.version > 0) return true;
    return false;
}

bool isBuildingPlane(const Navigator& nav) {
    return std::ranges::any_of(nav.ground.planes,
                               [](const Plane& plane) { return plane.build.phase != PlaneBuild::Idle; });
}

struct Case {
    const char* name;
    void (*play)(NavScene&);
};
constexpr Case cases[] = {
    {"headOn", scenes::headOn}, {"ring", scenes::ring}, {"nearGapCloses", scenes::nearGapCloses}};

// A cache that a copy goes without must change neither an answer nor the work that is charged for it.
TEST(Navigator, GoesTheSameWayWithAnyWorkersAndFromAnyCopy) {
    for (const Case& c : cases) {
        // With a sixteenth of the budget, a plane takes several ticks.
        NavScene scene({.budgetDiv = 16, .parPerturb = 1, .parForce = true});
        int midPlane = 0, midField = 0;
        scene.afterTick.push_back([&] {
            const Navigator& nav = *scene.world.navigator;
            // The counter goes up on each such tick, but a twin is added only on the first.
            if (isBuildingPlane(nav) && midPlane++ == 0) scene.addTwin(7, true);
            if (isBuildingField(nav) && midField++ == 0) scene.addTwin(3);
            if (scene.now() == 700) scene.addTwin(1, true);
            if (scene.now() == 1100) scene.addTwin(0);
        });
        c.play(scene);
        // Had no tick ended in the middle of a build, the twins meant for that moment would never
        // have been made and the test would pass without checking them.
        EXPECT_TRUE(midPlane > 0 && midField > 0) << c.name;
        EXPECT_EQ(scene.faults(), std::vector<std::string>()) << c.name;
    }
}

TEST(Navigator, BringsEverybodyThereOnSmallBudgetsAndWithoutRoutePlans) {
    for (const Tuning& tuning : {Tuning{.budgetDiv = 64}, Tuning{.hierRoutes = false}})
        for (const Case& c : cases) {
            NavScene scene(tuning);
            c.play(scene);
            EXPECT_EQ(scene.faults(), std::vector<std::string>()) << c.name << ' ' << tuning.budgetDiv;
        }
}

}  // namespace
}  // namespace vh::sim::nav
