#pragma once

#include "ui/gfx/events.h"

#include <cstdint>
#include <optional>
#include <string>

namespace vh::client {

class ReplayPlayer;
struct Layout;
struct Moment;

// Where the parts of the replay bar lie, in window pixels.
struct ReplayBarRects {
    explicit ReplayBarRects(const Layout& layout);

    // The tick to which a place on the strip belongs, and the other way round.
    std::uint32_t tickAt(float x, std::uint32_t length) const;
    float xOf(std::uint32_t tick, std::uint32_t length) const;

    Rect bar;
    Rect track;  // It takes the clicks for the narrower strip within it.
    Rect strip;
    Rect back, playPause, forward, slower, speed, faster, time;
    float textSize;
};

// "8X", or "8X (3X)" when the machine does not keep up. A replay that stands has achieved 0.
std::string replaySpeedLabel(float wanted, float achieved);

// The timeline and the buttons at the top of a replay, and the keys that do the same.
class ReplayBar {
  public:
    // Both return whether they took the event. A drag along the timeline ends wherever the button is let go,
    // so the first is asked before anything that may lie over the bar.
    bool endDrag(ReplayPlayer& replay, const SDL_Event& event);
    bool input(ReplayPlayer& replay, const Moment& m, const SDL_Event& event);

    // Once a frame. It repeats the jump of a button that is held.
    void step(ReplayPlayer& replay, const Moment& m, const Held& held);
    void draw(Gpu& gpu, const ReplayPlayer& replay, const Moment& m, WindowPoint pointer) const;

  private:
    void press(ReplayPlayer& replay, const Moment& m, WindowPoint at);
    void nudgeAndHold(ReplayPlayer& replay, int ticks, std::uint64_t nowMs);

    std::optional<std::uint32_t> dragTick;
    int heldNudge = 0;  // The ticks by which the held button jumps; 0 while none is held.
    std::uint64_t nextNudgeMs = 0;
};

}  // namespace vh::client
