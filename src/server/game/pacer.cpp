/*
 * Reckons when the next tick is due from the speed of the game, and a lead in ticks from a delay.
 */
#include "server/game/pacer.h"

#include <algorithm>

namespace vh::srv {

namespace {

constexpr Millis longestCatchUp = 250ms;

std::int64_t ticksPerSecond(std::uint8_t speed) {
    const std::int64_t tenths = speed >= speedUnlimited ? 10000 : std::max<std::int64_t>(speed, 1);
    // Speed 10 gives 30 ticks a second.
    return 3 * tenths;
}

}  // namespace

std::uint32_t leadFor(std::uint32_t delayMs, std::uint8_t speed) {
    const std::int64_t delayTicks =
        (std::min<std::int64_t>(delayMs, 60000) * ticksPerSecond(speed) + 999) / 1000;
    return static_cast<std::uint32_t>(std::min<std::int64_t>(longestLead, 2 * delayTicks + 20));
}

void Pacer::restart(Time at, std::uint32_t tick, std::uint8_t speed) {
    next = anchor = at;
    anchorTick = tick;
    speedRule = speed;
}

void Pacer::advance(std::uint32_t tick, Time now) {
    // Counting from the anchor keeps rounding errors from adding up.
    next = anchor + Micros(1s) * (tick - anchorTick) / ticksPerSecond(speedRule);
    // More than 250 ms behind, the lost time is written off and counting starts afresh.
    if (next + longestCatchUp < now) restart(now, tick, speedRule);
}

}  // namespace vh::srv
