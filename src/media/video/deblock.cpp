/*
 * Smooths the pixels on both sides of block boundaries in place, first across the vertical seams
 * and then across the horizontal ones, so the second pass works on what the first has written.
 */
#include "media/video/deblock.h"

#include <cstddef>
#include <cstdlib>

namespace vh::video {
namespace {

constexpr int block = 4, largestSeam = 17, largestFlatStep = 8;

int lumaOf(const std::uint8_t* pixel) { return (299 * pixel[0] + 587 * pixel[1] + 114 * pixel[2]) / 1000; }

// `after` is the first pixel of a block, and the next one away from the seam lies `step` bytes on.
void soften(std::uint8_t* after, std::ptrdiff_t step) {
    std::uint8_t* const before = after - step;
    const std::uint8_t *const first = before - step, *const last = after + step;
    const int lumaBefore = lumaOf(before), lumaAfter = lumaOf(after);
    if (std::abs(lumaAfter - lumaBefore) > largestSeam ||
        std::abs(lumaOf(first) - lumaBefore) > largestFlatStep ||
        std::abs(lumaOf(last) - lumaAfter) > largestFlatStep)
        return;
    for (int colour = 0; colour < 3; ++colour) {
        const int a = before[colour], b = after[colour];
        // The weights are 1, 2, 1, and the added 2 rounds. Values of 100, 100 | 110, 110 become
        // 100, 103 | 108, 110, from 412 >> 2 and 432 >> 2.
        before[colour] = static_cast<std::uint8_t>((first[colour] + 2 * a + b + 2) >> 2);
        after[colour] = static_cast<std::uint8_t>((a + 2 * b + last[colour] + 2) >> 2);
    }
}

}  // namespace

void deblock(std::span<std::uint8_t> rgba, int width, int height) {
    const std::ptrdiff_t row = std::ptrdiff_t{4} * width;
    if (width < block || height < block || std::ssize(rgba) < row * height) return;
    // The bound `x + 1 < width` keeps the pixel after the seam inside the row: at width 9, the
    // seam at 8 is skipped.
    for (int y = 0; y < height; ++y)
        for (int x = block; x + 1 < width; x += block) soften(&rgba[y * row + 4 * x], 4);
    for (int y = block; y + 1 < height; y += block)
        for (int x = 0; x < width; ++x) soften(&rgba[y * row + 4 * x], row);
}

}  // namespace vh::video
