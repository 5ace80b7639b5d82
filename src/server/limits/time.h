#pragma once

#include <chrono>
#include <cstdint>

// Only the loop reads a clock. Everything else is handed the time, so that a test can make it up.
namespace vh::srv {

using namespace std::chrono_literals;

using Micros = std::chrono::microseconds;
using Millis = std::chrono::milliseconds;
using Time = std::chrono::time_point<std::chrono::steady_clock, Micros>;

constexpr Time never = Time::max();

// The first moment at which more than `limit`, counted in whole milliseconds, has passed since `start`.
constexpr Time past(Time start, Micros limit) { return start + limit + 1ms; }

// For messages and log lines. The first two round down.
constexpr long long wholeMillis(Micros span) { return std::chrono::floor<Millis>(span).count(); }
constexpr long long wholeSeconds(Micros span) {
    return std::chrono::floor<std::chrono::seconds>(span).count();
}
constexpr long long secondsBegun(Micros span) {
    return std::chrono::ceil<std::chrono::seconds>(span).count();
}
constexpr double inSeconds(Micros span) { return std::chrono::duration<double>(span).count(); }

}  // namespace vh::srv
