#include "client/visuals/notices.h"
#include "sim/world/world.h"
#include "tests/support/game/local_view.h"
#include "tests/support/ui/surface.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace vh::client {
namespace {

sim::MatchConfig withScenario() {
    sim::MatchConfig config = test::matchOf(2);
    config.mapScenario = true;
    config.localSeat = 0;
    return config;
}

TEST(Scenario, SpeaksToThePlayerAndDecidesHisMatch) {
    test::Surface surface(640, 480);
    test::LocalView local(surface.gpu, surface.clock, "tollgate", withScenario());
    local.play(3);
    EXPECT_TRUE(local.view->messages.notice.starts_with("Hold the gate"));
    EXPECT_TRUE(local.frame().showGameTime);

    for (int place = 0; place < 5; ++place) local.add("tareng", 900 + 40.0F * place, 900);
    local.play(89 * 2 + 1, 0.5F);  // A frame shows the ticks of the one before.
    EXPECT_EQ(local.view->messages.notice, "Toll taken: 89 of 90");
    EXPECT_EQ(local.view->driver.matchOutcome(), 0);
    local.play(2, 0.5F);
    EXPECT_EQ(local.view->driver.matchOutcome(), 1);
}

TEST(Scenario, OfSeveralMessagesInASecondEachCanBeRead) {
    Messages messages;
    showScenarioMessages(std::vector<ScenarioMessage>{{1, "Hold the gate"}, {1, "Toll taken: 1"}}, messages);
    showScenarioMessages(std::vector<ScenarioMessage>{{3, "Toll taken: 2"}}, messages);
    EXPECT_EQ(messages.notice, "Toll taken: 2");
    ASSERT_EQ(messages.chatLines.size(), 1U);
    EXPECT_EQ(messages.chatLines.front().text, "Hold the gate");
}

TEST(Scenario, ItsUnitsWearNoHealthBarUntilTheyAreDamaged) {
    test::Surface surface(640, 480);
    test::LocalView local(surface.gpu, surface.clock, "tollgate", withScenario());
    local.play(3);
    const auto& units = local.frame().liveUnits;
    const auto commander = std::ranges::find_if(
        units, [](const UnitR* unit) { return unit->owner == 0 && unit->type->commander; });
    ASSERT_NE(commander, units.end());
    const std::int32_t id = (*commander)->id;
    const WorldPoint ground = (*commander)->point();
    local.lookAt(ground);
    const auto hasBar = [&] {
        local.play(3);
        local.draw();
        const Moment m = local.view->moment();
        const WindowPoint foot = m.layout.toWindow(m.projectGround(ground));
        const SDL_Color pixel = surface.pixel(int(foot.x) - 8, int(foot.y) - 29);
        return pixel.g > 150 && pixel.b < 60;
    };
    EXPECT_FALSE(hasBar());
    local.world().unit(id)->health -= sim::Fixed::fromInt(100);
    EXPECT_TRUE(hasBar());
}

}  // namespace
}  // namespace vh::client
