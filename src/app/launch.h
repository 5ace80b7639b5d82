#pragma once

#include "base/secret.h"
#include "sim/world/scenario_state.h"
#include "ui/title/skirmish_setup.h"

#include <string>

namespace vh::app {

// One game that the player has chosen in the front end.
struct Launch {
    enum class Kind {
        Skirmish,    // As the title screen has prepared it.
        SinglePlay,  // A room of one's own, to fill with computer players.
        TestMap,     // The same on the map of the command line.
        Mission,
        Benchmark,
        HostLan,
        JoinLan,
        WatchLan,
        Join,    // A server of the internet, with an account.
        Rejoin,  // The same again, with its token in place of the password.
        Replay,
    };

    Kind kind = Kind::SinglePlay;
    std::string map = {};  // Empty for the first that there is.
    SkirmishSetup skirmish = {};
    std::string missionSpec = {}, missionTitle = {};
    int chapter = 0;                // The mission's place in its campaign, from 1.
    int side = 0;                   // With which a mission is played.
    sim::RuleTrace ruleTrace = {};  // For the author of a test map.
    int benchmarkLevel = 3;
    std::string address = {};
    std::string account = {};  // On the LAN, the player's name.
    Secret password = {};      // On the LAN, the room's.
    std::string replayPath = {};

    bool onLan() const { return kind == Kind::HostLan || kind == Kind::JoinLan || kind == Kind::WatchLan; }
    bool withAccount() const { return kind == Kind::Join || kind == Kind::Rejoin; }
    bool remote() const { return withAccount() || kind == Kind::JoinLan || kind == Kind::WatchLan; }
    bool needsLocalServer() const { return !remote() && kind != Kind::Replay; }
};

}  // namespace vh::app
