#pragma once

#include "base/ascii.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <optional>
#include <string_view>

// Whole numbers as people write them in game data, read alike on every system: white space and a sign may
// come first, anything may follow, and what does not fit into 32 bits becomes the nearest number that does.
namespace vh {

enum class Radix {
    Decimal,
    ByPrefix,  // "0x" begins a hexadecimal number and "0" an octal one.
};

constexpr void skipWhiteSpace(std::string_view& text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
}

// Takes the number off the front of the text. Without a digit there is none, and the text stays as it is.
constexpr std::optional<std::int32_t> takeInteger(std::string_view& text, Radix radix = Radix::Decimal) {
    std::string_view rest = text;
    const auto nextDigit = [&]() -> std::size_t {
        return rest.empty() ? rest.npos : std::string_view("0123456789abcdef").find(lowered(rest.front()));
    };
    skipWhiteSpace(rest);
    const bool negative = rest.starts_with('-');
    if (negative || rest.starts_with('+')) rest.remove_prefix(1);
    if (nextDigit() >= 10) return std::nullopt;

    std::size_t base = 10;
    if (radix == Radix::ByPrefix && rest.starts_with('0')) base = 8;
    if (base == 8 && (rest.starts_with("0x") || rest.starts_with("0X"))) {
        base = 16;
        rest.remove_prefix(2);
    }
    const std::uint64_t most = std::uint64_t{std::numeric_limits<std::int32_t>::max()} + negative;
    std::uint64_t size = 0;
    for (; nextDigit() < base; rest.remove_prefix(1)) size = std::min(most, size * base + nextDigit());
    text = rest;
    return static_cast<std::int32_t>(negative ? 0 - size : size);
}

// Returns the number that the text begins with, or 0.
constexpr std::int32_t leadingInteger(std::string_view text, Radix radix = Radix::Decimal) {
    return takeInteger(text, radix).value_or(0);
}

}  // namespace vh
