/*
 * Reduces paintings to pictures of 256 colours. The constructor leaves a fixed set of entries
 * alone and fits the others to samples from all the paintings, by splitting groups of colours
 * again and again. print then chooses an entry for each pixel through nearestTo and spreads the
 * error. The entries must not change after the first print, because nearestTo remembers its
 * answers.
 */
#include "demo/screens/painting.h"

#include <algorithm>

namespace vh::demo {
namespace {

// The light ramps are those that the table of lights takes letters through on their way to white.
bool isKept(int index) {
    using namespace colors;
    for (const Ramp ramp : {Ramp{0, 16}, grey, foam, brass, steel, cream})
        if (index >= ramp.first && index < ramp.first + ramp.steps) return true;
    return index == glow || index == mapVoid || index == ice[7] || index == panel[21] || index == fire[15];
}

using Sample = std::array<int, 3>;

// Colours that share an entry, and the part along which they differ most.
struct Bin {
    std::span<Sample> samples;
    Sample mean{};
    int widest = 0;
    std::int64_t spread = 0;

    // Needs at least one sample, as the mean divides by their number.
    explicit Bin(std::span<Sample> members) : samples(members) {
        for (int part = 0; part < 3; ++part) {
            std::int64_t sum = 0, squares = 0;
            for (const Sample& sample : samples) sum += sample[part];
            mean[part] = static_cast<int>(sum / std::ssize(samples));
            for (const Sample& sample : samples)
                squares += (sample[part] - mean[part]) * (sample[part] - mean[part]);
            const auto [low, high] =
                std::ranges::minmax(samples, {}, [part](const Sample& s) { return s[part]; });
            // A spread above 0 means that the values differ along widest. The mean is rounded
            // down, so the lowest value is not above it and the highest is, and a split leaves
            // neither half empty.
            if (low[part] != high[part] && squares > spread) spread = squares, widest = part;
        }
    }
};

int byteOf(double value) { return static_cast<int>(clamped(value + 0.5, 0, 255)); }

}  // namespace

Inks::Inks(std::span<const Painting> paintings) {
    std::vector<Sample> samples;
    // Every seventh pixel is enough to fit the colours.
    for (const Painting& painting : paintings)
        for (std::size_t i = 0; i < painting.pixels.size(); i += 7)
            samples.push_back(
                {byteOf(painting.pixels[i].r), byteOf(painting.pixels[i].g), byteOf(painting.pixels[i].b)});
    std::vector<int> free;
    for (int index = 0; index < 256; ++index)
        if (!isKept(index)) free.push_back(index);

    std::vector<Bin> bins{Bin(samples)};
    while (bins.size() < free.size()) {
        // The group with the largest sum of squared differences is split next. If even that is 0,
        // each group is a single colour, and the entries left over stay as they were.
        Bin& worst = *std::ranges::max_element(bins, {}, &Bin::spread);
        if (worst.spread == 0) break;
        const std::span<Sample> all = worst.samples;
        const std::size_t upper = std::ranges::partition(all, [&](const Sample& s) {
                                      return s[worst.widest] <= worst.mean[worst.widest];
                                  }).size();
        // The old group must be replaced before the new one is added, since growing the vector may
        // move its elements and leave worst dangling.
        worst = Bin(all.first(all.size() - upper));
        bins.emplace_back(all.last(upper));
    }
    for (std::size_t i = 0; i < bins.size(); ++i)
        entries[free[i]] = {std::uint8_t(bins[i].mean[0]), std::uint8_t(bins[i].mean[1]),
                            std::uint8_t(bins[i].mean[2])};
}

std::uint8_t Inks::nearestTo(Tint tint) {
    // Colours are looked up in steps of 4, so 64 * 64 * 64 answers cover them all. A tint of (200,
    // 100, 50) falls into step (50, 25, 12) and is compared as (202, 102, 50), the middle of that
    // step.
    const int r = byteOf(tint.r) / 4, g = byteOf(tint.g) / 4, b = byteOf(tint.b) / 4;
    std::int16_t& index = known[(r * 64 + g) * 64 + b];
    if (index >= 0) return static_cast<std::uint8_t>(index);
    for (int i = 0, least = INT32_MAX; i < 256; ++i) {
        const int dr = entries[i].r - 4 * r - 2, dg = entries[i].g - 4 * g - 2, db = entries[i].b - 4 * b - 2;
        const int distance = 3 * dr * dr + 4 * dg * dg + 2 * db * db;
        // The two key entries are passed over, so no painted pixel turns into a key. Among equals
        // the lowest index wins.
        if (distance < least && i != colors::spriteKey && i != colors::key)
            least = distance, index = static_cast<std::int16_t>(i);
    }
    return static_cast<std::uint8_t>(index);
}

// Most of each pixel's error is passed on to its neighbours, which hides the steps of a sky. All of it would
// strew flat plates with specks.
Canvas Inks::print(const Painting& painting) {
    // The shares 7, 3, 5 and 1 make 16, so 0.8 of the error goes on: of 10, 3.5 go to the right
    // and 4.5 to the row below.
    constexpr double passedOn = 0.8 / 16;
    Canvas canvas(painting.width, painting.height);
    // One spare place at either end lets the edges go without a check. Pixel x has its error at x
    // + 1.
    std::vector<Tint> here(painting.width + 2), below(here);
    for (int y = 0; y < painting.height; ++y) {
        for (int x = 0; x < painting.width; ++x) {
            const Tint own = painting.at(x, y);
            // Light beyond 255 is cut off first, or its excess would spill over the neighbours as
            // error.
            const Tint wanted =
                Tint{std::min(own.r, 255.0), std::min(own.g, 255.0), std::min(own.b, 255.0)} + here[x + 1];
            const Rgb got = entries[canvas.at(x, y) = nearestTo(wanted)];
            const Tint error = Tint{wanted.r - got.r, wanted.g - got.g, wanted.b - got.b} * passedOn;
            here[x + 2] = here[x + 2] + error * 7;
            below[x] = below[x] + error * 3;
            below[x + 1] = below[x + 1] + error * 5;
            below[x + 2] = below[x + 2] + error;
        }
        here.swap(below);
        std::ranges::fill(below, Tint{});
    }
    return canvas;
}

}  // namespace vh::demo
