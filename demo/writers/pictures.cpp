/*
 * Writes the palette, two lookup tables for shifting its colours darker or lighter, and pictures
 * in PCX form. Both tables come from the same loop, so an entry sits at row * 256 + index; they
 * differ just in the function that picks the palette index for it.
 */
#include "demo/writers/pictures.h"

#include "demo/art/palette.h"
#include "demo/writers/writers.h"

#include <algorithm>

namespace vh::demo {

namespace {

constexpr int rows = 32;
constexpr int plainRow = 20;  // of a level roof, which keeps its colour

template <typename Tint>
Bytes table(Tint tint) {
    Bytes bytes;
    for (int row = 0; row < rows; ++row)
        for (int i = 0; i < 256; ++i) bytes.push_back(tint(row, static_cast<std::uint8_t>(i)));
    return bytes;
}

}  // namespace

Bytes writePalette() {
    Writer file;
    for (const Rgb& color : palette()) file.u8(color.r), file.u8(color.g), file.u8(color.b), file.u8(0);
    return file.bytes;
}

// Scales each part by row / 20 and caps it at 255: a part of 200 becomes 100 in row 10 and 255 in
// row 31. The key index stays itself in each row, as it must not turn into a colour.
Bytes writeShades() {
    return table([](int row, std::uint8_t index) {
        if (row == plainRow || index == colors::key) return index;
        auto shaded = [row](int part) {
            return static_cast<std::uint8_t>(std::min(255, part * row / plainRow));
        };
        const Rgb color = palette()[index];
        return nearest({shaded(color.r), shaded(color.g), shaded(color.b)});
    });
}

// The step towards white grows with the row and with the colour's brightest part. In row 31 a part
// of 100 that is also the brightest gains 155 * 100 / 255 = 60 and becomes 160.
Bytes writeLights() {
    return table([](int row, std::uint8_t index) {
        if (row == 0) return index;
        const Rgb color = palette()[index];
        const int brightest = std::max({color.r, color.g, color.b});
        auto lit = [row, brightest](int part) {
            return static_cast<std::uint8_t>(part + (255 - part) * brightest / 255 * row / (rows - 1));
        };
        return nearest({lit(color.r), lit(color.g), lit(color.b)});
    });
}

Bytes writePcx(const Canvas& picture, int padding, const std::array<Rgb, 256>& colors) {
    constexpr int longestRun = 63;
    // PCX wants an even number of bytes a line: a width of 5 without padding gives 6.
    const int lineBytes = picture.width + padding + (picture.width + padding) % 2;
    Writer file;
    file.u8(10), file.u8(5), file.u8(1), file.u8(8);  // maker, version, run-length coded, bits a pixel
    file.u16(0), file.u16(0), file.u16(picture.width - 1), file.u16(picture.height - 1);
    file.u16(72), file.u16(72);
    file.field({}, 48 + 1);
    file.u8(1);  // planes
    file.u16(lineBytes);
    file.u16(1);
    file.field({}, 58);

    for (int y = 0; y < picture.height; ++y) {
        // Columns past the picture, from padding or rounding, read as index 0.
        auto at = [&](int x) { return x < picture.width ? picture.at(x, y) : std::uint8_t{0}; };
        // Runs end with the line, and at 63, the most that fits in the six bits under 0xC0.
        for (int x = 0; x < lineBytes;) {
            int end = x + 1;
            while (end < lineBytes && end - x < longestRun && at(end) == at(x)) ++end;
            // An index that looks like the head of a run needs one even when it stands alone.
            if (end - x > 1 || at(x) >= 0xC0) file.u8(0xC0 | (end - x));
            file.u8(at(x));
            x = end;
        }
    }
    // The marker that PCX readers look for 769 bytes before the end, ahead of the 256 colours.
    file.u8(12);
    for (const Rgb& color : colors) file.u8(color.r), file.u8(color.g), file.u8(color.b);
    return file.bytes;
}

}  // namespace vh::demo
