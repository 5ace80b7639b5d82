#pragma once

#include "media/voice/codec.h"
#include "media/voice/records.h"

#include <span>
#include <vector>

namespace vh::voice {

// Turns the samples of a microphone into spurts of packets, and measures their level. It knows no device.
class Transmitter {
  public:
    explicit Transmitter(Stats& counters) : stats(counters) {}

    void capture(std::span<const float> samples) {
        backlog.insert(backlog.end(), samples.begin(), samples.end());
    }
    // Works off the whole frames that were captured. While `talk` is false they only move the level. With
    // voice activation `talk` allows sending, and their loudness decides.
    void pump(const Config& config, bool talk, const OnFrame& onFrame);

    // Lets the level sink by one step, for a call without a microphone.
    void fadeLevel();
    void dropBacklog() { backlog.clear(); }
    void dropLevel() { meter = 0; }
    // Ends a spurt without telling anybody.
    void abort();

    bool transmitting() const { return inSpurt; }
    float level() const { return meter; }

  private:
    void dropStaleFrames();
    bool holdsOpen(bool loud);
    void keepForNextSpurt(const Samples& frame);
    void send(const Samples& frame, const OnFrame& onFrame);
    void endSpurt(const OnFrame& onFrame);

    Stats& stats;
    Encoder encoder;
    std::vector<float> backlog;
    std::vector<Samples> preRoll;  // the last quiet frames, in which the first word often begins
    std::uint16_t nextSeq = 0;
    bool inSpurt = false;
    int hold = 0;  // quiet frames left until voice activation closes
    float meter = 0;
};

}  // namespace vh::voice
