#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

// The forms that a value can have in the settings file. Each has `read`, which accepts any text, and `write`.
namespace vh::value_form {

// Both read the longest leading decimal number and give 0 when there is none. They saturate.
int integerOf(std::string_view text);
float floatOf(std::string_view text);

std::string textOf(int value);
std::string textOf(float value);

std::string toHex(std::string_view bytes);
// Returns an empty text unless `digits` is lower-case hexadecimal for at most `limit` bytes, none of them
// zero.
std::string fromHex(std::string_view digits, std::size_t limit);

template <class T>
T numberOf(std::string_view text) {
    if constexpr (std::is_integral_v<T>) return integerOf(text);
    else return floatOf(text);
}

struct Flag {
    bool read(std::string_view text) const { return text == "1" || text == "on" || text == "true"; }
    std::string write(bool on) const { return on ? "1" : "0"; }
};

struct Text {
    std::string_view read(std::string_view text) const { return text; }
    std::string write(const std::string& text) const { return text; }
};

// A number that is moved into its range when it is read.
template <class T>
struct Range {
    constexpr Range(T low, T high) : least(low), most(high) {}
    T read(std::string_view text) const { return std::clamp(numberOf<T>(text), least, most); }
    std::string write(T value) const { return textOf(value); }

    T least, most;
};

// A number that is moved into its range when it is written too.
template <class T>
struct Clamped : Range<T> {
    constexpr Clamped(T low, T high) : Range<T>(low, high) {}
    std::string write(T value) const { return textOf(std::clamp(value, this->least, this->most)); }
};

// A number that reads as 0 outside its range.
template <class T>
struct OrZero : Range<T> {
    constexpr OrZero(T low, T high) : Range<T>(low, high) {}
    T read(std::string_view text) const {
        const T value = numberOf<T>(text);
        return value >= this->least && value <= this->most ? value : T{};
    }
};

// An integer with a reading rule of its own.
struct Rule {
    int (*read)(std::string_view text);
    std::string write(int value) const { return textOf(value); }
};

// An integer that is stored as the word at its index. The first word stands for all that is unknown.
struct Words {
    std::vector<std::string_view> words;

    int read(std::string_view text) const {
        const auto found = std::ranges::find(words, text);
        return found == words.end() ? 0 : static_cast<int>(found - words.begin());
    }
    std::string write(int index) const {
        return std::string(words[index > 0 && index < std::ssize(words) ? index : 0]);
    }
};

}  // namespace vh::value_form
