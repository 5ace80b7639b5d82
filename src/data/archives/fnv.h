#pragma once

#include "base/bytes.h"

#include <array>
#include <cstdint>
#include <cstdio>
#include <string>
#include <string_view>

namespace vh::hpi {

// 64-bit FNV-1a with a start value of our own. Players compare these numbers: whoever changes it here splits
// them into those with the old program and those with the new.
class Fnv {
  public:
    Fnv() = default;
    explicit Fnv(std::uint64_t start) : state(start) {}

    void add(std::uint8_t byte) { state = (state ^ byte) * 0x100000001b3; }
    void add(ByteView bytes) {
        for (const std::uint8_t byte : bytes) add(byte);
    }
    void add(std::string_view text) { add(viewOf(text)); }
    // Adds its eight bytes, the lowest first.
    void addNumber(std::uint64_t number) {
        for (int i = 0; i < 8; ++i) add(static_cast<std::uint8_t>(number >> 8 * i));
    }

    std::uint64_t value() const { return state; }

  private:
    std::uint64_t state = 0x76'68'64'61'74'61'30'31;
};

// Returns a digest as players see it: 16 lower-case hexadecimal digits.
inline std::string hexDigits(std::uint64_t value) {
    std::array<char, 17> digits;
    std::snprintf(digits.data(), digits.size(), "%016llx", static_cast<unsigned long long>(value));
    return digits.data();
}

}  // namespace vh::hpi
