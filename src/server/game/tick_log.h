#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <vector>

namespace vh::srv {

// The bundle of every tick of a game, for late joiners and for the replay. An hour has 108,000 of them, most
// a dozen bytes long, so they lie in a few blocks, each behind its length as a replay file has it.
class TickLog {
  public:
    TickLog() = default;
    TickLog(TickLog&&) = default;
    TickLog& operator=(TickLog&&) = default;

    void append(ByteView bundle);

    std::uint32_t ticks() const { return static_cast<std::uint32_t>(bundles.size()); }
    ByteView operator[](std::uint32_t tick) const { return bundles[tick]; }

    // What the log counts against a game's replay memory.
    std::uint64_t weight() const { return counted; }

    const std::vector<Bytes>& blocks() const { return stored; }

  private:
    std::vector<Bytes> stored;  // No block ever grows past its capacity, so `bundles` stays valid.
    std::vector<ByteView> bundles;
    std::uint64_t counted = 0;
};

}  // namespace vh::srv
