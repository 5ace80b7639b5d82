#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace vh::client {

// The time of the picture in a networked match, in ticks. Ticks arrive unevenly; this clock runs evenly, as
// far behind the newest one as the unevenness of the last seconds asks for, and holds that distance by going
// a little faster or slower.
class PresentationClock {
  public:
    // Begins a drawn frame. `ticksPerSecond` is the rate that the speed of the game promises.
    void observe(std::uint32_t newestTick, std::uint64_t nowNs, double ticksPerSecond);
    // Tells it how long after its predecessor one of the new ticks was captured.
    void addInterval(double seconds);
    // Moves on by the time since the last frame, or waits while too few ticks are in hand.
    void advance();
    // Jumps forward, because the ring no longer holds where it stands.
    void skipTo(double laterTick);

    bool started() const { return running; }
    double tick() const { return position; }
    double advanced() const { return moved; }  // Ticks, in this frame.
    double delay() const { return wantedLag; }
    std::uint32_t newest() const { return newestSeen; }

  private:
    void adaptDelay();

    bool primed = false, running = false;
    double position = 0, moved = 0;
    double lag = 0, wantedLag = 1;  // Behind the newest tick; the first is smoothed.
    double frameSeconds = 0;
    double promisedRate = 0, arrivalRate = 0, rate = 0;  // Ticks a second; the last is the one it goes by.
    std::uint32_t startTick = 0, newestSeen = 0;
    std::uint64_t lastNs = 0;

    std::array<float, 128> intervals{};  // The latest, in ticks.
    std::size_t intervalsSeen = 0;
};

}  // namespace vh::client
