#pragma once

#include <cstdint>

struct SDL_Window;

namespace vh {

class WallClock;
struct Settings;

// Keeps a loop at its frame rate. Some drivers promise vsync and do not wait, so the display's rate is kept
// here too.
class FramePacer {
  public:
    explicit FramePacer(WallClock& wallClock) : clock(wallClock) {}

    // Call after presenting. Waits for the display's rate with vsync, else for the player's cap, if there is
    // one.
    void wait(SDL_Window* window, const Settings& settings);

  private:
    void pace(int framesPerSecond, std::uint64_t slackNs);
    int refreshRateOf(SDL_Window* window);

    WallClock& clock;
    std::uint64_t lastFrameNs = 0;
    int display = -1, refreshRate = 0;
    std::uint64_t askedAtMs = 0;
};

}  // namespace vh
