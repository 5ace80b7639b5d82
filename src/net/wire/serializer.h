#pragma once

#include "base/bytes.h"

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

namespace vh::net {

struct Command;

// Programs of one number understand each other, each other's LAN announcements and each other's replays.
constexpr std::uint32_t protocolNumber = 422;

// Every record that travels or is stored is built by Writer and taken apart by Reader: little-endian numbers
// without gaps, and blocks with a 16-bit length in front.
constexpr std::size_t maxBlock = 4096;

class Writer {
  public:
    Bytes payload;

    void u8(std::uint8_t value) { payload.push_back(value); }
    void u16(std::uint16_t value) { number(value); }
    void u32(std::uint32_t value) { number(value); }
    void u64(std::uint64_t value) { number(value); }
    void f32(float value);
    void raw(ByteView block);  // without a length
    // Cut to maxBlock bytes without a word: a smaller limit of a field is the caller's to keep.
    void bytes(ByteView block);
    void str(std::string_view text) { bytes(viewOf(text)); }
    void cmd(const Command& command);

  private:
    template <class Number>
    void number(Number value) {
        std::array<std::uint8_t, sizeof(Number)> block;
        for (std::size_t i = 0; i < block.size(); ++i) block[i] = static_cast<std::uint8_t>(value >> 8 * i);
        raw(block);
    }
};

// Never throws and never reads outside its range, which it does not own. What does not fit reads as zero or
// empty and clears `ok` for good, so a handler decodes its whole layout and looks once at the end.
class Reader {
  public:
    bool ok = true;

    explicit Reader(ByteView payload) : rest(payload) {}
    explicit Reader(Bytes&&) = delete;  // would be gone before the first read

    std::size_t left() const { return rest.size(); }
    ByteView unread() const { return rest; }

    std::uint8_t u8() { return number<std::uint8_t>(); }
    std::uint16_t u16() { return number<std::uint16_t>(); }
    std::uint32_t u32() { return number<std::uint32_t>(); }
    std::uint64_t u64() { return number<std::uint64_t>(); }
    float f32();
    ByteView raw(std::size_t size);            // all or nothing
    ByteView block(std::size_t expected = 0);  // where it lies; 0: any length up to maxBlock
    Bytes bytes(std::size_t expected = 0);
    std::string str();
    Command cmd();

  private:
    ByteView rest;

    template <class Number>
    Number number() {
        std::uint64_t value = 0;
        const ByteView part = raw(sizeof(Number));
        for (std::size_t i = 0; i < part.size(); ++i) value |= std::uint64_t{part[i]} << 8 * i;
        return static_cast<Number>(value);
    }
};

}  // namespace vh::net
