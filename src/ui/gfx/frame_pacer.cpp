#include "ui/gfx/frame_pacer.h"

#include "platform/wall_clock.h"
#include "ui/settings/settings.h"

#include <SDL_video.h>

namespace vh {
namespace {

constexpr std::uint64_t millisecond = 1'000'000;

// A sleep may last a millisecond longer than asked, so the last stretch is spun.
void waitUntil(WallClock& clock, std::uint64_t dueNs) {
    for (std::uint64_t now = clock.ns(), before = 0; now < dueNs; before = now, now = clock.ns()) {
        const std::uint64_t left = dueNs - now;
        if (left > 2 * millisecond) clock.sleep(std::chrono::milliseconds(left / millisecond - 1));
        else if (now == before)
            clock.sleep(std::chrono::microseconds(1));  // a clock that spinning does not move
    }
}

}  // namespace

void FramePacer::wait(SDL_Window* window, const Settings& settings) {
    // Where vsync does work, a frame comes back a little early or late; waiting then would miss the next
    // refresh.
    if (settings.vsync) pace(refreshRateOf(window), millisecond);
    else pace(settings.maxFps, 0);
}

void FramePacer::pace(int framesPerSecond, std::uint64_t slackNs) {
    if (framesPerSecond > 0 && lastFrameNs != 0) {
        const std::uint64_t due =
            lastFrameNs + 1000 * millisecond / static_cast<std::uint64_t>(framesPerSecond);
        if (clock.ns() + slackNs < due) waitUntil(clock, due);
    }
    lastFrameNs = framesPerSecond > 0 ? clock.ns() : 0;
}

int FramePacer::refreshRateOf(SDL_Window* window) {
    if (!window) return 0;
    const int shownOn = SDL_GetWindowDisplayIndex(window);
    if (shownOn == display && clock.ms() - askedAtMs < 1000) return refreshRate;
    SDL_DisplayMode mode{};
    if (SDL_GetCurrentDisplayMode(shownOn, &mode) != 0 || mode.refresh_rate <= 0)
        SDL_GetDesktopDisplayMode(shownOn, &mode);
    display = shownOn;
    askedAtMs = clock.ms();
    return refreshRate = mode.refresh_rate;
}

}  // namespace vh
