#pragma once

#include "base/bytes.h"

#include <cstdint>

namespace vh {

// Tells whether two peers hold the same state. Not cryptographic: it finds mistakes, not fraud.
class Digest {
  public:
    void absorb(std::uint64_t value) {
        state = (state ^ value) * 0x9E3779B97F4A7C15;
        state ^= state >> 29;
    }

    // The length goes in first and a tail always last, so that no two lists of texts run into each other.
    void absorbBytes(ByteView bytes) {
        absorb(bytes.size());
        std::size_t at = 0;
        for (; at + 8 <= bytes.size(); at += 8)
            absorb(u32At(bytes, at) | std::uint64_t{u32At(bytes, at + 4)} << 32);
        std::uint64_t tail = 0;
        for (std::size_t i = 0; at + i < bytes.size(); ++i) tail |= std::uint64_t{bytes[at + i]} << 8 * i;
        absorb(tail);
    }

    std::uint64_t value() const { return state; }

  private:
    std::uint64_t state = 0x6A09E667F3BCC908;
};

}  // namespace vh
