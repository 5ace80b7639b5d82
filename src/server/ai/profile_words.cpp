#include "server/ai/profile_words.h"

#include "base/ascii.h"
#include "base/numbers.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

namespace vh::ai {
namespace {

constexpr std::string_view blanks = " \t\n\v\f\r";

// Takes the parts of a number off the front of a text.
struct Scanner {
    std::string_view rest;

    explicit Scanner(std::string_view text)
        : rest(text.substr(std::min(text.size(), text.find_first_not_of(blanks)))) {}

    bool take(std::string_view anyOf) {
        const bool found = !rest.empty() && anyOf.find(rest.front()) != std::string_view::npos;
        rest.remove_prefix(found ? 1 : 0);
        return found;
    }
    int sign() {
        if (take("-")) return -1;
        take("+");
        return 1;
    }
    std::string_view digits() {
        const std::string_view found = rest.substr(0, rest.find_first_not_of("0123456789"));
        rest.remove_prefix(found.size());
        return found;
    }
    std::int32_t integer() {
        const int direction = sign();
        double value = 0;
        for (const char digit : digits()) value = value * 10 + (digit - '0');
        return toInt32(direction * value);
    }
};

}  // namespace

std::vector<std::string> tokens(std::string_view line) {
    line = line.substr(0, line.find('#'));
    std::vector<std::string> words;
    for (std::size_t at = line.find_first_not_of(blanks); at != std::string_view::npos;) {
        const std::size_t end = line.find_first_of(blanks, at);
        words.push_back(lowered(line.substr(at, end - at)));
        at = line.find_first_not_of(blanks, end);
    }
    return words;
}

double classicAtof(std::string_view text) {
    Scanner in(text);
    const int sign = in.sign();
    std::string number = "0" + std::string(in.digits()) + ".";
    if (in.take(".")) number += in.digits();
    const std::int32_t exponent = in.take("eEdD") ? in.integer() : 0;
    const auto wholeDigits =
        static_cast<double>(number.find('.')) - static_cast<double>(number.find_first_not_of("0."));
    number += "0e" + std::to_string(exponent);
    double value = 0;
    if (std::from_chars(number.data(), number.data() + number.size(), value).ec != std::errc())
        value = wholeDigits + exponent > 0 ? std::numeric_limits<double>::infinity() : 0;
    return sign * value;
}

std::int32_t classicAtoi(std::string_view text) { return Scanner(text).integer(); }

int classicScaledPref(std::uint8_t pref, double scale) {
    const double scaled = pref * scale;
    return std::abs(scaled) < 0x1p63 ? std::clamp(toInt32(scaled), 0, 100) : 0;
}

std::optional<Statement> Statement::of(const std::vector<std::string>& words) {
    if (words.size() < 2 || (words[0] != "weight" && words[0] != "limit")) return std::nullopt;
    const std::string_view value = words.size() > 2 ? std::string_view(words[2]) : "";
    Statement made;
    made.target = words[1];
    made.setsLimit = words[0] == "limit";
    made.factor = classicAtof(value);
    made.count = classicAtoi(value);
    return made;
}

void Statement::applyTo(Taste& taste, Naming naming) const {
    bool& pinned = setsLimit ? taste.limitPinned : taste.weightPinned;
    if (pinned) return;
    pinned = naming == Naming::Type;
    constexpr double fullestFactor = 100;  // raises any weight above 0 to the top
    if (setsLimit) taste.limit = count;
    else
        taste.weight =
            static_cast<std::uint8_t>(classicScaledPref(taste.weight, std::min(factor, fullestFactor)));
}

}  // namespace vh::ai
