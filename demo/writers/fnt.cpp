/*
 * Packs letters into a font: a height, a table of 16-bit places by character code, and behind it
 * the pictures at one bit for each pixel.
 */
#include "demo/writers/fnt.h"

#include "demo/writers/writers.h"

namespace vh::demo {

Bytes writeFnt(std::span<const Canvas> letters, int height) {
    constexpr std::size_t codes = 255, table = 4;
    Writer out;
    out.u16(height);
    out.u16(0);
    out.field({}, 2 * codes);
    for (std::size_t code = 0; code < letters.size() && code < codes; ++code) {
        const Canvas& picture = letters[code];
        // Its place in the table stays 0.
        if (picture.width == 0) continue;
        out.bytes[table + 2 * code] = static_cast<std::uint8_t>(out.at());
        out.bytes[table + 2 * code + 1] = static_cast<std::uint8_t>(out.at() >> 8);
        out.u8(picture.width);
        // The rows follow each other bit by bit: a row need not begin with a byte.
        const std::size_t start = out.at();
        out.field({}, (picture.pixels.size() + 7) / 8);
        // The highest bit comes first: pixel 5 sets 0x04 in byte 0, pixel 8 sets 0x80 in byte 1.
        for (std::size_t i = 0; i < picture.pixels.size(); ++i)
            if (picture.pixels[i] != 0) out.bytes[start + i / 8] |= static_cast<std::uint8_t>(0x80 >> i % 8);
    }
    return std::move(out.bytes);
}

}  // namespace vh::demo
