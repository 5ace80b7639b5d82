#pragma once

#include "server/limits/time.h"

#include <cstdint>

namespace vh::srv {

// The highest value of the speed rule, which otherwise counts tenths of normal speed.
constexpr std::uint8_t speedUnlimited = 111;

// How many ticks a game may run ahead of a client, at the most and until the client has reported its delay.
constexpr std::uint32_t longestLead = 120;

// The lead for a client that plays so many milliseconds behind what it receives.
std::uint32_t leadFor(std::uint32_t delayMs, std::uint8_t speed);

// Says when the next tick is due. Every time is reckoned from one anchor, so that rounding never adds up.
class Pacer {
  public:
    Time due() const { return next; }

    // Makes `tick` due at `at`, and the ticks after it at the pace of the speed rule.
    void restart(Time at, std::uint32_t tick, std::uint8_t speed);

    // Makes `tick` the next one. A game that has fallen far behind goes on from now instead of rushing.
    void advance(std::uint32_t tick, Time now);

  private:
    Time next, anchor;
    std::uint32_t anchorTick = 0;
    std::uint8_t speedRule = 10;
};

}  // namespace vh::srv
