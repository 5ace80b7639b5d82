#pragma once

#include "base/secret.h"

#include <string>

namespace vh::menu {

// Where the player wants to play, and as whom.
struct Connection {
    enum class Kind { SignIn, HostLan, JoinLan, WatchLan };

    Kind kind = Kind::SignIn;
    std::string address = {};  // Empty for a game that is hosted here.
    std::string account = {};  // On the LAN, the player's name.
    Secret password = {};      // On the LAN, the game's.
};

// What the shell is to do when the menu returns. The menu never starts a game itself.
struct Choice {
    enum class Kind { None, Connect, Benchmark, Replay, Quit, Restart };

    Kind kind = Kind::None;
    Connection connection = {};
    int benchmarkLevel = 0;  // From 1 to 6.
    std::string replayPath = {};
};

}  // namespace vh::menu
