#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>

namespace vh::client {

// How many times faster than normal a game of this speed runs. "As fast as possible" counts as a thousand.
float speedMultiple(std::uint8_t gameSpeed);

// Decides how many of the received ticks go to the simulation in each frame. It keeps a few in hand against
// the unevenness of the line and of the frames, and holds that number by running up to 30 % fast or slow.
class Intake {
  public:
    struct Line {
        std::uint8_t gameSpeed = 10;
        float rttMs = 0;  // 0 until it has been measured.
        float jitterMs = 0;
        std::size_t buffered = 0;
    };
    enum class Pace {
        Even,
        Burst,  // Far behind, and nobody is waiting to play: take all that a frame can.
        Hold,   // The simulation has not finished what it has.
    };

    // Empty until the first ticks are in hand.
    std::optional<int> ticksDue(const Line& line, Pace pace, std::uint64_t nowMs);

    int delay() const { return wanted; }  // The ticks that it tries to keep in hand.
    bool ready() const { return primed; }

  private:
    int delayFor(const Line& line) const;

    int wanted = 3;
    bool primed = false;
    float carry = 0;  // The part of a tick that is owed.
    float frameMsAverage = 0;
    std::uint64_t lastMs = 0;
};

// Measures how fast a match really runs, as a multiple of normal speed.
class SpeedMeter {
  public:
    float update(std::uint32_t played, float promised, std::uint64_t nowMs);

  private:
    std::uint64_t windowMs = 0;
    std::uint32_t windowPlayed = 0;
    float measured = 0, target = 0;
};

}  // namespace vh::client
