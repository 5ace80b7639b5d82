#pragma once

#include <cstdint>
#include <optional>

namespace vh::client {

// The time of the shown units' scripts. It follows the wall clock, slows down when the simulation falls
// behind and stops when that stands still, so that legs never walk under a body that does not move.
class ScriptClock {
  public:
    struct Seen {
        std::uint32_t tick = 0;  // Of the presented frame.
        float tickMs = 0;        // How long a tick should last.
        float speed = 1;         // Of the game, as a multiple of normal.
        std::uint64_t nowMs = 0;
    };

    // The seconds of script time in a drawn frame of `dt` seconds; empty while the simulation is stalled.
    std::optional<float> advance(const Seen& seen, float dt);
    // The whole ticks that have gathered. All scripts step together, so that a frame between two ticks costs
    // nothing.
    int takeTicks();
    void freeze() { running = false; }

  private:
    bool running = false;
    std::uint32_t lastTick = 0;
    std::uint64_t changedMs = 0;  // When the tick last changed.
    double tickRate = 0;          // Smoothed, in ticks a second.
    double ticksOwed = 0;
};

}  // namespace vh::client
