#pragma once

#include <cstdint>
#include <functional>
#include <source_location>

// The two random generators of a match. Every peer draws the same numbers in the same order: a draw is a
// statement of its own, because C++ leaves open in which order two draws in one expression happen.
namespace vh::sim {

// One draw as a trace reports it. The first draw that differs between two runs of a match shows where they
// parted, long before a digest does.
struct RandomDraw {
    std::uint32_t tick = 0;
    std::int32_t range = 0;
    std::int64_t before = 0, after = 0;  // state of the generator
    std::int32_t result = 0;
    std::source_location where;  // of the caller who wanted the number
};
using RandomTrace = std::function<void(const RandomDraw&)>;

// Whatever a match gives as a seed, without the two from which the state would never move again.
constexpr std::int32_t gameRandSeed(std::int32_t seed) {
    return seed == 2147483647 || seed == -2147483647 ? 1 : seed;
}

// 0 to n - 1; below 2 there is nothing to draw and the state stays. The state is signed: a seed with the top
// bit set starts negative.
constexpr std::int32_t gameRand(std::int32_t& state, std::int32_t n) {
    if (n < 2) return 0;
    state = 16807 * (state % 127773) - 2836 * (state / 127773);
    if (state <= 0) state += 2147483647;
    return state % n;
}

constexpr std::int32_t crtRandRange = 32768;
constexpr std::int32_t crtRand(std::uint32_t& state) {
    state = state * 214013 + 2531011;
    return static_cast<std::int32_t>((state >> 16) & 0x7FFF);
}

}  // namespace vh::sim
