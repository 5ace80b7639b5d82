#pragma once

#include <cstdint>
#include <limits>

namespace vh {

// The one road from floating point to integers for everything that the simulation reads: a plain cast of a
// value outside the range is undefined and differs between processors. Truncates, saturates, and makes 0 of
// a NaN.
constexpr std::int32_t toInt32(double value) {
    if (value != value) return 0;
    if (value >= 2147483647.0) return std::numeric_limits<std::int32_t>::max();
    if (value <= -2147483648.0) return std::numeric_limits<std::int32_t>::min();
    return static_cast<std::int32_t>(value);
}

}  // namespace vh
