/*
 * Turns the time since the first call into the total of waves due so far and sends that total
 * whenever it has grown.
 */
#include "server/game/benchmark_ramp.h"

#include <algorithm>

namespace vh::srv {

std::optional<net::Command> BenchmarkRamp::step(std::uint8_t level, Time now) {
    constexpr Micros length = 60s;
    constexpr std::uint8_t highestLevel = 6;
    if (finished) return {};
    if (!start) start = now;

    const std::int32_t allWaves = level <= highestLevel ? 60 << (level - 1) : 0;
    // At level 3, with 240 waves in all, 10.1 seconds give 40.
    const auto waves = static_cast<std::int32_t>(std::min(now - *start, length) * allWaves / length);
    finished = now - *start >= length;
    // The last command goes out even without new waves, to carry the flag.
    if (!finished && waves <= released) return {};
    released = waves;

    net::Command command;
    command.type = net::Cmd::BenchmarkStage;
    command.param = waves;
    command.flags = finished;
    return command;
}

}  // namespace vh::srv
