#pragma once

#include "media/voice/talker.h"

#include <array>
#include <map>
#include <vector>

namespace vh::voice {

// Mixes the voices of all who talk. It knows no device, and whatever arrives, its memory and its loudness are
// bounded.
class Receiver {
  public:
    static constexpr std::size_t mostTalkers = 32;

    explicit Receiver(Stats& counters) : stats(counters) { volumes.fill(100); }

    void push(Incoming packet, std::uint64_t nowMs);
    // Mixes the next frame at a volume in percent. Returns false when everybody is silent.
    bool mixFrame(Samples& mix, int outVolume);
    // Forgets those who have not been heard for ten seconds, which makes room for others.
    void expire(std::uint64_t nowMs);
    void clear() { talkers.clear(); }

    // Volumes are percent. Spectators, and any other slot that is no player's, always have 100.
    void setPlayerVolume(int slot, int percent);
    int playerVolume(int slot) const;
    std::vector<Speaker> speaking(std::uint64_t nowMs) const;

  private:
    Stats& stats;
    std::map<std::uint32_t, Talker> talkers;
    std::array<int, playerSlots> volumes;
};

// Adds a frame to the mix. The frame is first held to full scale: crafted packets decode to millions, which
// no volume would tame.
void mixTalker(Samples& mix, const Samples& frame, int percent);
// Applies the volume and bends what lies beyond 0.9 softly towards full scale.
void finishMix(Samples& mix, int percent);

}  // namespace vh::voice
