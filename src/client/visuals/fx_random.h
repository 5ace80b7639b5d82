#pragma once

#include "sim/core/random.h"

#include <cstdint>

namespace vh::client {

// The random generator of effects, nano spray and lightning. Each owner has its own, so that the same frames
// give the same picture. A draw is a statement of its own: C++ leaves the order within one expression open.
class FxRandom {
  public:
    static constexpr std::int32_t range = sim::crtRandRange;

    FxRandom() = default;
    explicit FxRandom(std::uint32_t seed) : state(seed) {}

    // A number from 0 to range - 1.
    std::int32_t next() { return sim::crtRand(state); }
    // A number from 0 to n - 1. It takes a draw also when n is 0.
    std::int32_t below(std::int32_t n) { return static_cast<std::int32_t>(std::int64_t{next()} * n / range); }

  private:
    std::uint32_t state = 1;
};

}  // namespace vh::client
