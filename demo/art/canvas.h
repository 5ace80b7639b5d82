/*
 * Holds a picture in one vector, row after row, so that (x, y) lies at y * width + x.
 */
#pragma once

#include <cstdint>
#include <vector>

namespace vh::demo {

// A picture of palette indexes, rows from the top.
struct Canvas {
    int width = 0;
    int height = 0;
    std::vector<std::uint8_t> pixels;

    Canvas() = default;
    Canvas(int w, int h, std::uint8_t fill = 0)
        : width(w), height(h), pixels(static_cast<std::size_t>(w) * static_cast<std::size_t>(h), fill) {}

    bool holds(int x, int y) const { return x >= 0 && y >= 0 && x < width && y < height; }
    // Needs holds(x, y), unlike set, which drops what lies outside: at a width of 10, x = 12 in
    // row 0 would be x = 2 in row 1.
    std::uint8_t& at(int x, int y) { return pixels[static_cast<std::size_t>(y) * width + x]; }
    std::uint8_t at(int x, int y) const { return pixels[static_cast<std::size_t>(y) * width + x]; }
    void set(int x, int y, std::uint8_t index) {
        if (holds(x, y)) at(x, y) = index;
    }
};

}  // namespace vh::demo
