/*
 * Turns numbers and byte strings into settings text and back: the number readers cut a text to its
 * leading run of number characters before converting it, and the hexadecimal reader refuses the
 * whole text when one digit pair is bad.
 */
#include "ui/settings/value_forms.h"

#include "base/numbers.h"
#include "platform/numbers.h"

#include <charconv>

namespace vh::value_form {
namespace {

constexpr std::string_view hexDigits = "0123456789abcdef";

// Cutting first keeps "nan", "inf" and hexadecimal away from a reader that would accept them.
double leadingNumber(std::string_view text, std::string_view allowed) {
    // The copy also ends in a zero byte, which a string_view need not have.
    const std::string start(text.substr(0, text.find_first_not_of(allowed)));
    const char* end = nullptr;
    return numberAt(start.c_str(), &end);
}

}  // namespace

int integerOf(std::string_view text) { return toInt32(leadingNumber(text, "+-0123456789")); }

float floatOf(std::string_view text) {
    // 1e300 becomes 1e30 here, well within a float, so the cast cannot overflow.
    return static_cast<float>(std::clamp(leadingNumber(text, "+-0123456789.eE"), -1e30, 1e30));
}

std::string textOf(int value) { return std::to_string(value); }

std::string textOf(float value) {
    char digits[32];
    return {digits, std::to_chars(digits, digits + sizeof digits, value, std::chars_format::general, 6).ptr};
}

std::string toHex(std::string_view bytes) {
    std::string digits;
    for (const unsigned char byte : bytes) digits += {hexDigits[byte >> 4], hexDigits[byte & 15]};
    return digits;
}

std::string fromHex(std::string_view digits, std::size_t limit) {
    if (digits.size() % 2 != 0 || digits.size() > 2 * limit) return {};
    std::string bytes;
    for (std::size_t i = 0; i < digits.size(); i += 2) {
        const std::size_t high = hexDigits.find(digits[i]), low = hexDigits.find(digits[i + 1]);
        // A capital digit is not found, and 00 is the one pair whose sum is 0. The pair 4a passes
        // and gives 4 * 16 + 10 = 74.
        if (high == std::string_view::npos || low == std::string_view::npos || high + low == 0) return {};
        bytes += static_cast<char>(high * 16 + low);
    }
    return bytes;
}

}  // namespace vh::value_form
