/*
 * Turns palette indices into true colours as they are written, so that shading, halving and saving
 * work on plain RGB values. Drawing and shading share one loop, which deals with anchors,
 * transparency and clipping and leaves only the change of a pixel to its caller.
 */
#include "demo/sheets/board.h"

#include "data/art/png.h"

#include <algorithm>

namespace vh::demo {

Board::Board(int w, int h, std::uint8_t ground)
    : width(w), height(h), pixels(static_cast<std::size_t>(w) * h, palette()[ground]) {}

// Clips to the board: x = -5 with w = 8 paints columns 0 to 2, and a rectangle wholly outside
// paints nothing.
void Board::fill(int x, int y, int w, int h, std::uint8_t index) {
    for (int row = std::max(y, 0); row < std::min(y + h, height); ++row)
        for (int col = std::max(x, 0); col < std::min(x + w, width); ++col) at(col, row) = palette()[index];
}

template <typename Change>
void Board::each(const GafFrame& frame, int x, int y, Change change) {
    for (int row = 0; row < frame.picture.height; ++row)
        for (int col = 0; col < frame.picture.width; ++col) {
            const std::uint8_t index = frame.picture.at(col, row);
            // With an xOffset of 10, a frame drawn at x = 100 starts at column 90. The bounds test
            // below is needed because at() makes none.
            const int toX = x + col - frame.xOffset, toY = y + row - frame.yOffset;
            if (index != frame.transparent && toX >= 0 && toX < width && toY >= 0 && toY < height)
                change(at(toX, toY), palette()[index]);
        }
}

// A frame with parts shows only those, the later over the earlier; its own picture is ignored.
// They share one place, but each has its own offsets.
void Board::draw(const GafFrame& frame, int x, int y) {
    if (frame.parts.empty()) each(frame, x, y, [](Rgb& pixel, Rgb color) { pixel = color; });
    for (const GafFrame& part : frame.parts) draw(part, x, y);
}

// As dark as the game makes it.
void Board::shade(const GafFrame& shadow, int x, int y) {
    // Only the shape of the shadow counts, not its colours. A channel of 200 becomes 129, and
    // overlapping shadows darken twice.
    each(shadow, x, y, [](Rgb& pixel, Rgb) {
        for (std::uint8_t* part : {&pixel.r, &pixel.g, &pixel.b})
            *part = static_cast<std::uint8_t>(*part * 165 / 255);
    });
}

// An odd last row or column is dropped. Adding 2 before dividing by 4 rounds to nearest: 10, 10,
// 11, 11 gives 11.
Board Board::halved() const {
    Board half(width / 2, height / 2, colors::black);
    for (int y = 0; y < half.height; ++y)
        for (int x = 0; x < half.width; ++x) {
            const Rgb four[] = {at(2 * x, 2 * y), at(2 * x + 1, 2 * y), at(2 * x, 2 * y + 1),
                                at(2 * x + 1, 2 * y + 1)};
            const auto mean = [&](std::uint8_t Rgb::*part) {
                return static_cast<std::uint8_t>(
                    (four[0].*part + four[1].*part + four[2].*part + four[3].*part + 2) / 4);
            };
            half.at(x, y) = {mean(&Rgb::r), mean(&Rgb::g), mean(&Rgb::b)};
        }
    return half;
}

void Board::save(const std::filesystem::path& file) const {
    Bytes rgb;
    rgb.reserve(pixels.size() * 3);
    for (Rgb pixel : pixels) rgb.insert(rgb.end(), {pixel.r, pixel.g, pixel.b});
    png::writeRgb(file, width, height, rgb);
}

}  // namespace vh::demo
