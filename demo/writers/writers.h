#pragma once

#include "base/bytes.h"

#include <array>
#include <bit>
#include <concepts>
#include <cstdint>
#include <string_view>

namespace vh::demo {

// Appends little-endian numbers to a file in the making.
class Writer {
  public:
    Bytes bytes;

    void u8(std::integral auto value) { bytes.push_back(static_cast<std::uint8_t>(value)); }
    void u16(std::integral auto value) { u8(value), u8(value >> 8); }
    void u32(std::integral auto value) { u16(value), u16(value >> 16); }
    void add(ByteView more) { bytes.insert(bytes.end(), more.begin(), more.end()); }
    void text(std::string_view text) { add(viewOf(text)); }
    // A field of fixed width, cut off or filled up with zeros.
    void field(std::string_view text, std::size_t width) {
        for (std::size_t i = 0; i < width; ++i) u8(i < text.size() ? text[i] : 0);
    }
    std::uint32_t at() const { return static_cast<std::uint32_t>(bytes.size()); }
    // Fills in a number that was not known when its place was written.
    void patch32(std::size_t place, std::uint32_t value) {
        for (std::size_t i = 0; i < 4; ++i) bytes[place + i] = static_cast<std::uint8_t>(value >> 8 * i);
    }
};

}  // namespace vh::demo
