#pragma once

#include "base/numbers.h"

#include <compare>
#include <cstdint>
#include <limits>

namespace vh::sim {

// 65536 to a full turn; 0 points along +z, 0x4000 along +x.
using Bam = std::uint16_t;

using vh::toInt32;

constexpr std::int32_t saturate32(std::int64_t value) {
    if (value > std::numeric_limits<std::int32_t>::max()) return std::numeric_limits<std::int32_t>::max();
    if (value < std::numeric_limits<std::int32_t>::min()) return std::numeric_limits<std::int32_t>::min();
    return static_cast<std::int32_t>(value);
}

// A signed 16.16 number: positions in map units, speeds in map units a tick. Sums saturate.
class Fixed {
  public:
    constexpr Fixed() = default;

    static constexpr Fixed fromRaw(std::int32_t raw) { return Fixed(raw); }
    static constexpr Fixed fromInt(std::int32_t whole) {
        return Fixed(saturate32(std::int64_t{whole} * 65536));
    }

    // `scaled` already counts in 1/65536. Rounds halves away from zero, as neither lrint nor a cast does.
    static constexpr Fixed fromDouble(double scaled) {
        const std::int32_t whole = toInt32(scaled);
        const double rest = scaled - whole;
        if (rest >= 0.5 && rest < 1.0) return Fixed(saturate32(std::int64_t{whole} + 1));
        if (rest <= -0.5 && rest > -1.0) return Fixed(saturate32(std::int64_t{whole} - 1));
        return Fixed(whole);
    }
    static constexpr Fixed fromFloat(float value) { return fromDouble(static_cast<double>(value) * 65536.0); }

    constexpr std::int32_t raw() const { return value; }
    constexpr std::int32_t floorInt() const { return value >> 16; }
    constexpr double toDouble() const { return value / 65536.0; }
    constexpr float toFloat() const { return static_cast<float>(toDouble()); }

    constexpr Fixed operator-() const { return Fixed(saturate32(-std::int64_t{value})); }
    constexpr Fixed operator+(Fixed other) const {
        return Fixed(saturate32(std::int64_t{value} + other.value));
    }
    constexpr Fixed operator-(Fixed other) const {
        return Fixed(saturate32(std::int64_t{value} - other.value));
    }
    constexpr Fixed& operator+=(Fixed other) { return *this = *this + other; }
    constexpr Fixed& operator-=(Fixed other) { return *this = *this - other; }
    constexpr auto operator<=>(const Fixed&) const = default;

  private:
    constexpr explicit Fixed(std::int32_t raw) : value(raw) {}
    std::int32_t value = 0;
};

}  // namespace vh::sim
