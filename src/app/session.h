#pragma once

#include "app/launch.h"
#include "ui/screens/result_stats.h"

#include <optional>

namespace vh::app {

struct Shell;

// How a game has ended. Its view, its connection and its server are gone by then.
struct SessionEnd {
    bool quit = false;                      // The player wants to leave the program.
    bool cancelled = false;                 // The player did not want to wait for the server.
    bool fromLobby = false;                 // The player left the server before any match had begun.
    std::string failure = {};               // Why it could not be started or played, for the player.
    int outcome = 0;                        // Above 0 won, below 0 lost; 0 when it was left undecided.
    std::optional<ResultStats> stats = {};  // Of a match that came to its end.
};

// Runs one game from the start of its server to its last frame. Throws nothing.
SessionEnd playSession(Shell& shell, const Launch& launch);

}  // namespace vh::app
