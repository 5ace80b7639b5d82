#pragma once

#include "client/driver/sim_driver.h"
#include "client/frame/snapshots.h"
#include "client/view/control.h"
#include "client/view/game_data.h"
#include "client/view/messages.h"
#include "client/view/moment.h"
#include "client/view/requests.h"
#include "sim/setup/match_config.h"
#include "tests/support/hand_clock.h"

#include <string>

namespace vh::test {

// A match on a map of the demo: seat i plays side i and is a team of its own. `dataSet` and `mapName` are
// left to whoever sets it up.
sim::MatchConfig matchOf(int players);

// A complete unit, or the site of one, at that point. Throws for an unknown type.
std::int32_t addUnit(sim::World& world, const sim::TypeRegistry& types, const std::string& type, float x,
                     float z, int owner = 0, bool complete = true);

// A local match as the client holds it, without anything that draws:
//
//     CapturedMatch match;
//     const auto tank = match.add("tartank", 400, 400);
//     match.run(1);
//     planClick(match.moment(), ...);
//
// The camera shows the map from its corner, a pixel for a world unit, in a window of 1280 x 720.
struct CapturedMatch {
    explicit CapturedMatch(const std::string& map = "plainfield", sim::MatchConfig config = matchOf(2));

    sim::World& world() { return driver.idleWorld(); }
    // The frame has it after the next run().
    std::int32_t add(const std::string& type, float x, float z, int owner = 0, bool complete = true);
    void wipeOut(int player);
    // Applies what waits in the outbox, ticks, and presents the result. With 0 ticks it only captures.
    void run(int ticks);

    const client::Frame& frame() const { return snapshots.frame(); }
    const client::UnitR& unit(std::int32_t id) const;  // Throws when the frame has none.
    client::Moment moment() const;

    HandClock clock;
    client::GameData data;
    client::ViewPrefs prefs;
    client::Viewer viewer;
    client::Camera camera;
    client::Ground ground;
    client::Control control;
    client::Messages messages;
    client::Outbox outbox;
    client::Snapshots snapshots;
    client::SimDriver driver;
    PixelSize window{1280, 720};
};

}  // namespace vh::test
