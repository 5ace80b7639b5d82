#pragma once

#include "server/ai/geometry.h"

#include <cstdint>

namespace vh::ai {

// The random numbers of one brain. The World's own must not be touched.
class Dice {
  public:
    Dice(std::uint32_t seed, int player)
        : state(std::max((seed ^ static_cast<std::uint32_t>(player + 1) * 2654435769U) % modulus, 1U)) {}

    std::uint32_t draw() {
        return state = static_cast<std::uint32_t>(std::uint64_t{state} * 16807 % modulus);
    }
    // Returns 0 to n - 1. Below 2 there is no choice, and nothing is drawn.
    std::int32_t below(std::int32_t n) { return n < 2 ? 0 : static_cast<std::int32_t>(draw()) % n; }
    // Returns a point at this distance from the centre, in any direction.
    Point around(Point centre, float radius) {
        const float angle = static_cast<float>(below(65536)) * (fullTurn / 65536);
        return centre - Point{detmath::sin(angle), detmath::cos(angle)} * radius;
    }

  private:
    static constexpr std::uint32_t modulus = 2147483647;
    std::uint32_t state;
};

}  // namespace vh::ai
