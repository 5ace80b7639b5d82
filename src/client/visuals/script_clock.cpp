#include "client/visuals/script_clock.h"

#include "client/frame/world_point.h"

#include <algorithm>
#include <utility>

namespace vh::client {

std::optional<float> ScriptClock::advance(const Seen& seen, float dt) {
    constexpr float leastStallMs = 250, stallTicks = 6;
    constexpr double slowest = 0.02;
    const std::uint32_t before = std::exchange(lastTick, seen.tick);
    if (seen.tick != before || seen.tick == 0 || changedMs == 0) changedMs = seen.nowMs;
    if (static_cast<float>(seen.nowMs - changedMs) > std::max(leastStallMs, stallTicks * seen.tickMs)) {
        running = false;
        return std::nullopt;
    }

    const double nominal = std::max(0.1F, seen.speed) * ticksPerSecond;
    if (!std::exchange(running, true) || seen.tick == 0 || seen.tick < before) {
        tickRate = nominal;
    } else if (dt > 0) {
        tickRate += ((seen.tick - before) / double{dt} - tickRate) * std::min(2 * dt, 1.0F);
    }
    const double seconds = seen.speed * std::max(dt, 0.0F) * std::clamp(tickRate / nominal, slowest, 1.0);
    ticksOwed = std::min<double>(ticksOwed + seconds * ticksPerSecond, ticksPerSecond);
    return static_cast<float>(seconds);
}

int ScriptClock::takeTicks() {
    constexpr double rounding = 1e-5;
    const auto whole = static_cast<int>(ticksOwed + rounding);
    ticksOwed -= whole;
    return whole;
}

}  // namespace vh::client
