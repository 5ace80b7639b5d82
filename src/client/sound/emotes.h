#pragma once

#include "client/frame/frame.h"

#include <array>
#include <cstdint>

namespace vh::audio {
class SoundBank;
}

namespace vh::client {

struct Moment;

enum class Emote : std::uint8_t { None, Disco, Headbang };

// An emote lasts ten seconds from the moment at which the view first saw it.
Emote runningEmote(const Moment& m, int player);
// Whether the unit is one of those that move to that emote of its owner. Buildings never do.
bool takesPart(const UnitR& unit, Emote emote);

// Plays the tune of each emote once, from the middle of the dancers that the viewer sees.
class EmoteSounds {
  public:
    void update(const Moment& m, audio::SoundBank& bank);

  private:
    std::array<Emote, seatCount>
        begun{};  // By player: its tune was started, or nobody was seen at its start.
};

}  // namespace vh::client
