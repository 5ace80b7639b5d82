/*
 * Draws a mouse cursor into an RGBA video frame, scaled from the space its position is given in to
 * the size of the frame. The picture is resampled along one axis at a time into premultiplied
 * colours, then blended over the pixels that lie inside the frame. The scaled picture is kept
 * between calls and made anew only when the image or its target size changes, so a cursor that
 * merely moves costs just the blending.
 */
#include "media/video/cursor_stamper.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

namespace vh::video {
namespace {

// A source pixel and its share of one target pixel. The shares of a target pixel sum to 1, apart
// from rounding.
struct Tap {
    int source;
    float weight;
};
using Taps = std::vector<std::vector<Tap>>;  // For each position along an axis.
using Colour = std::array<float, 4>;

// The average of the area when shrinking, else linear.
Taps buildTaps(int sourceLength, int targetLength) {
    const double ratio = static_cast<double>(sourceLength) / targetLength;
    Taps taps(targetLength);
    for (int i = 0; i < targetLength; ++i) {
        const auto add = [&](int source, double weight) {
            if (weight > 0) taps[i].push_back({std::clamp(source, 0, sourceLength - 1), float(weight)});
        };
        if (targetLength < sourceLength) {
            // Each source pixel weighs as much as it overlaps the target pixel. From 3 to 2 pixels
            // the ratio is 1.5, and the first target pixel takes 1 / 1.5 of pixel 0 and 0.5 / 1.5
            // of pixel 1.
            const double begin = i * ratio, end = (i + 1) * ratio;
            for (int j = static_cast<int>(begin); j < end && j < sourceLength; ++j)
                add(j, (std::min<double>(j + 1, end) - std::max<double>(j, begin)) / ratio);
        } else {
            // Pixel centres are matched, hence the halves. From 2 to 4 pixels, the first centre is
            // -0.25: its neighbours -1 and 0 are both clamped to pixel 0, which gets the whole
            // weight. At equal lengths the second weight is 0 and the pixels are copied.
            const double centre = (i + 0.5) * ratio - 0.5, left = std::floor(centre);
            add(static_cast<int>(left), 1 - (centre - left));
            add(static_cast<int>(left) + 1, centre - left);
        }
    }
    return taps;
}

Colour weighted(const std::vector<Tap>& taps, const auto& colourAt) {
    Colour sum{};
    for (const Tap& tap : taps) {
        const Colour colour = colourAt(tap.source);
        for (std::size_t i = 0; i < sum.size(); ++i) sum[i] += tap.weight * colour[i];
    }
    return sum;
}

// Colours are multiplied by alpha first, or those of clear pixels would seep into the outline.
Bytes resample(const CursorImage& image, int width, int height) {
    const RgbaSource source{image.rgba.data(), image.width, image.height};
    const Taps across = buildTaps(image.width, width);
    // Already at the target width but still at the source height, row after row; the second pass
    // reads down its columns.
    std::vector<Colour> rows;
    for (int y = 0; y < image.height; ++y)
        for (const std::vector<Tap>& taps : across)
            rows.push_back(weighted(taps, [&](int x) {
                const std::uint8_t* const p = source.at(x, y);
                const float alpha = p[3];
                return Colour{p[0] * alpha / 255, p[1] * alpha / 255, p[2] * alpha / 255, alpha};
            }));

    Bytes out;
    for (const std::vector<Tap>& taps : buildTaps(image.height, height))
        for (int x = 0; x < width; ++x) {
            const Colour colour = weighted(taps, [&](int y) { return rows[std::size_t(y) * width + x]; });
            const float alpha = std::min(colour[3], 255.0F);
            for (const float part : colour)
                out.push_back(static_cast<std::uint8_t>(std::min(part, alpha) + 0.5F));
        }
    return out;
}

// Checks what the rest relies on: divisors above 0 and four bytes for each pixel of the image.
bool canBeDrawn(const StreamCursor& cursor) {
    const CursorImage* const image = cursor.image.get();
    return image && image->width > 0 && image->height > 0 &&
           image->rgba.size() >= std::size_t{4} * image->width * image->height && cursor.spaceWidth > 0 &&
           cursor.spaceHeight > 0 && cursor.scale > 0;
}

}  // namespace

bool CursorStamper::stamp(const RgbaTarget& frame, const StreamCursor& cursor) {
    if (!frame.pixels || !canBeDrawn(cursor)) return false;
    const CursorImage& image = *cursor.image;
    const double scale = cursor.scale, growX = static_cast<double>(frame.width) / cursor.spaceWidth,
                 growY = static_cast<double>(frame.height) / cursor.spaceHeight;
    // At least one pixel, however small the frame.
    const int w = std::max<int>(1, std::lround(image.width * scale * growX));
    const int h = std::max<int>(1, std::lround(image.height * scale * growY));
    // The hot spot, not the corner, lies at the cursor's position. Rounding down also holds left
    // of the frame, where a cast alone would turn -0.5 into 0.
    const int left = static_cast<int>(std::floor((cursor.x - image.hotX * scale) * growX));
    const int top = static_cast<int>(std::floor((cursor.y - image.hotY * scale) * growY));
    const int x0 = std::max(0, left), x1 = std::min(frame.width, left + w);
    const int y0 = std::max(0, top), y1 = std::min(frame.height, top + h);
    if (x0 >= x1 || y0 >= y1) return false;

    // Compares the pointer, not the pixels, so an image changed in place would still be drawn as
    // before.
    if (original != cursor.image || width != w || height != h) {
        scaled = resample(image, w, h);
        original = cursor.image;
        width = w, height = h;
    }
    const RgbaSource picture{scaled.data(), w, h};
    bool drawn = false;
    for (int y = y0; y < y1; ++y)
        for (int x = x0; x < x1; ++x) {
            const std::uint8_t* const over = picture.at(x - left, y - top);
            if (over[3] == 0) continue;
            std::uint8_t* const under = frame.at(x, y);
            // The picture is premultiplied, so only the frame's part is weighted. White at alpha
            // 128 over white gives (255 * 127 + 127) / 255 + 128 = 255.
            for (int i = 0; i < 4; ++i)
                under[i] = static_cast<std::uint8_t>((under[i] * (255 - over[3]) + 127) / 255 + over[i]);
            drawn = true;
        }
    return drawn;
}

}  // namespace vh::video
