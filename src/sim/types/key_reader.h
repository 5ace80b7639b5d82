#pragma once

#include "base/ascii.h"
#include "data/text/tdf.h"
#include "sim/core/fixed.h"
#include "sim/core/ticks.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vh::sim {

// The values of one section, in the forms that types keep. A text that does not begin with a number counts as
// an absent key.
class Keys {
  public:
    explicit Keys(const tdf::Node& of) : section(of) {}
    const tdf::Node& node() const { return section; }

    bool flag(std::string_view key) const { return section.numberOr(key, 0) != 0; }
    bool bit(std::string_view key) const { return (section.intOr(key, 0) & 1) != 0; }

    std::int32_t integer(std::string_view key, std::int32_t fallback = 0) const {
        return section.intOr(key, fallback);
    }
    // Clamped to what the type holds, or to narrower limits.
    template <class T>
    T clamped(std::string_view key, T fallback = 0, T least = std::numeric_limits<T>::min(),
              T most = std::numeric_limits<T>::max()) const {
        return static_cast<T>(std::clamp<std::int32_t>(integer(key, fallback), least, most));
    }
    std::optional<std::int32_t> maybe(std::string_view key) const {
        const double value = section.numberOr(key, std::numeric_limits<double>::quiet_NaN());
        return value == value ? std::optional(toInt32(value)) : std::nullopt;
    }
    // Map units. No map is half as wide as the limit, and beyond it squares and sums would overflow.
    std::int32_t distance(std::string_view key, std::int32_t fallback = 0) const {
        constexpr std::int32_t farthest = 65535;
        return std::clamp(integer(key, fallback), -farthest, farthest);
    }
    std::uint8_t byte(std::string_view key) const { return static_cast<std::uint8_t>(integer(key)); }

    float real(std::string_view key, float fallback = 0) const {
        const double value = section.numberOr(key, fallback);
        return value == value ? static_cast<float>(value) : fallback;
    }
    float whole(std::string_view key, float fallback = 0) const {
        return static_cast<float>(section.intOr(key, fallback));
    }
    // Reads a number as a fixed-point value. `unit` is the raw value that 1 in the file stands for.
    Fixed fixed(std::string_view key, double fallback = 0, double unit = 65536) const {
        return Fixed::fromRaw(toInt32(section.numberOr(key, fallback) * unit));
    }
    // Reads a time that the file gives in seconds, and returns it rounded to ticks.
    std::uint16_t ticks(std::string_view key) const {
        return static_cast<std::uint16_t>(
            std::clamp(toInt32(ticksPerSecond * section.numberOr(key, 0) + 0.5), 0, 65535));
    }

    std::string text(std::string_view key) const { return section.valueOr(key, ""); }
    std::string lower(std::string_view key) const { return lowered(text(key)); }
    std::vector<std::string> words(std::string_view key) const {
        constexpr std::string_view blanks = " \t\r\n\v\f";
        std::vector<std::string> result;
        const std::string value = lower(key);
        for (std::size_t at = value.find_first_not_of(blanks); at != std::string::npos;) {
            const std::size_t end = std::min(value.find_first_of(blanks, at), value.size());
            result.push_back(value.substr(at, end - at));
            at = value.find_first_not_of(blanks, end);
        }
        return result;
    }

  private:
    const tdf::Node& section;
};

}  // namespace vh::sim
