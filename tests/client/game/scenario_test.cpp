#include "sim/world/world.h"
#include "tests/support/game/local_view.h"
#include "tests/support/ui/surface.h"

#include <gtest/gtest.h>

namespace vh::client {
namespace {

TEST(Scenario, SpeaksToThePlayerAndDecidesHisMatch) {
    test::Surface surface(640, 480);
    sim::MatchConfig config = test::matchOf(2);
    config.mapScenario = true;
    config.localSeat = 0;
    test::LocalView local(surface.gpu, surface.clock, "tollgate", config);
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

}  // namespace
}  // namespace vh::client
