#pragma once

namespace vh::client {

// All that the capture knows of the view. It travels with each tick as a value, so the thread that ticks
// never reads what the main thread writes.
struct ViewerFacts {
    int localPlayer = 0;
    int viewPlayer = -1;  // Whose sight is shown; negative for the local player's.
    bool spectator = false, replaying = false, revealAll = false, benchmarkMode = false;
    float animSpeed = 1;         // How much faster than normal the match is shown.
    bool fallen = false;         // Out of the match, and looks on.
    bool carriesOthers = false;  // The match of other players ends with this client.

    int viewer() const { return viewPlayer >= 0 ? viewPlayer : localPlayer; }
    bool watches() const { return spectator || replaying || fallen; }
};

}  // namespace vh::client
