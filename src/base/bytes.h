#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace vh {

using Bytes = std::vector<std::uint8_t>;
using ByteView = std::span<const std::uint8_t>;

// Offsets and lengths come from files that strangers wrote, so they are 64 bits wide and are compared
// without being added: no sum can wrap round into the file.
inline bool fits(ByteView bytes, std::uint64_t offset, std::uint64_t length) {
    return offset <= bytes.size() && length <= bytes.size() - offset;
}

inline void need(ByteView bytes, std::uint64_t offset, std::uint64_t length, std::string_view part) {
    if (!fits(bytes, offset, length)) throw std::runtime_error(std::string(part) + " out of range");
}

// Little-endian numbers at a position that the caller has already checked.
inline std::uint16_t u16At(ByteView bytes, std::uint64_t offset) {
    const std::uint8_t* p = bytes.data() + offset;
    return static_cast<std::uint16_t>(p[0] | p[1] << 8);
}
inline std::uint32_t u32At(ByteView bytes, std::uint64_t offset) {
    const std::uint8_t* p = bytes.data() + offset;
    return std::uint32_t{p[0]} | std::uint32_t{p[1]} << 8 | std::uint32_t{p[2]} << 16 |
           std::uint32_t{p[3]} << 24;
}
inline std::int16_t i16At(ByteView bytes, std::uint64_t offset) {
    return static_cast<std::int16_t>(u16At(bytes, offset));
}
inline std::int32_t i32At(ByteView bytes, std::uint64_t offset) {
    return static_cast<std::int32_t>(u32At(bytes, offset));
}

inline void setU16(Bytes& bytes, std::size_t offset, std::uint16_t value) {
    bytes[offset] = static_cast<std::uint8_t>(value);
    bytes[offset + 1] = static_cast<std::uint8_t>(value >> 8);
}
inline void setU32(Bytes& bytes, std::size_t offset, std::uint32_t value) {
    setU16(bytes, offset, static_cast<std::uint16_t>(value));
    setU16(bytes, offset + 2, static_cast<std::uint16_t>(value >> 16));
}

// The text from a checked position to the first NUL, at most `limit` bytes of it.
inline std::string textAt(ByteView bytes, std::uint64_t offset, std::uint64_t limit = UINT64_MAX) {
    const ByteView rest = bytes.subspan(offset);
    std::size_t length = 0;
    while (length < rest.size() && length < limit && rest[length] != 0) ++length;
    return {reinterpret_cast<const char*>(rest.data()), length};
}

inline ByteView viewOf(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

}  // namespace vh
