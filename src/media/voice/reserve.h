#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

namespace vh::voice {

// How much sound has to wait in the output's queue so that it lasts until the next update, which a game in a
// large battle makes only a few times a second.
class Reserve {
  public:
    static constexpr double leastMs = 60, mostMs = 160;

    // Call it once an update.
    double neededMs(std::uint64_t nowMs) {
        const auto gapMs = static_cast<double>(nowMs - std::exchange(updatedMs, nowMs));
        longestGapMs = std::min(std::max(gapMs, longestGapMs - forgetting * gapMs), mostMs);
        return std::clamp(longestGapMs + spareMs, leastMs, mostMs);
    }

  private:
    static constexpr double spareMs = 20;
    static constexpr double forgetting = 0.02;  // The longest gap shrinks by 20 ms a second.

    std::uint64_t updatedMs = 0;
    double longestGapMs = 0;
};

}  // namespace vh::voice
