#include "sim/core/trig.h"

#include <memory>

namespace vh::sim {

Bam coarseDirection(std::int64_t dx, std::int64_t dz) {
    if (dx == 0 && dz == 0) return 0;
    std::int32_t angle = 0;
    std::int64_t u = dz, v = dx;
    if (dz < 0) {
        angle = dx >= 0 ? 0x4000 : 0xC000;
        u = dx >= 0 ? dx : -dx;
        v = dx >= 0 ? -dz : dz;
    }

    // Turn the pair towards the axis in ever smaller steps and add up the turns.
    const bool above = v > 0;
    std::int64_t x = above ? u + v : u - v;
    std::int64_t y = above ? v - u : v + u;
    angle += above ? 0x2000 : -0x2000;
    constexpr std::int32_t steps[] = {4836, 2555, 1297, 651, 326, 163, 81, 41, 20, 10, 5, 3, 1, 1};
    int shift = 1;
    for (const std::int32_t step : steps) {
        const std::int64_t alongX = x >> shift, alongY = y >> shift;
        if (y > 0) {
            angle += step;
            y -= alongX;
            x += alongY;
        } else {
            angle -= step;
            y += alongX;
            x -= alongY;
        }
        ++shift;
    }
    return static_cast<Bam>(angle);
}

Bam retailDirection(std::int64_t x, std::int64_t z) {
    if (x == 0) return z >= 0 ? 0 : 0x8000;
    if (z == 0) return x > 0 ? 0x4000 : 0xC000;
    // The steps above lose what they shift out, so small pairs are first made 40 bits long.
    const auto magnitude = [](std::int64_t value) {
        return value < 0 ? 0 - static_cast<std::uint64_t>(value) : static_cast<std::uint64_t>(value);
    };
    const int shift = 40 - static_cast<int>(std::bit_width(magnitude(x) | magnitude(z)));
    if (shift < 0) return coarseDirection(x >> -shift, z >> -shift);
    return coarseDirection(x << shift, z << shift);
}

namespace {

__extension__ using Wide = __int128;

struct SineCosine {
    std::int64_t sine, cosine;  // 4.60: 2^60 stands for 1.0
};
constexpr Wide one = Wide{1} << 60;

SineCosine rotationBy(Bam angle) {
    const auto theta = static_cast<std::int16_t>(angle);
    // 2 pi / 65536 in units of 10^-17.
    const Wide x = Wide{theta} * 9587379924285 * one / 100000000000000000;
    const Wide x2 = (x * x) >> 60;
    Wide sine = x, sineTerm = x, cosine = one, cosineTerm = one;
    for (int j = 1; j <= 18; ++j) {
        sineTerm = -sineTerm * x2 / one / (2 * j * (2 * j + 1));
        cosineTerm = -cosineTerm * x2 / one / (2 * j * (2 * j - 1));
        sine += sineTerm;
        cosine += cosineTerm;
    }
    return {static_cast<std::int64_t>(sine), static_cast<std::int64_t>(cosine)};
}

const SineCosine& rotation(Bam angle) {
    static const auto table = [] {
        auto all = std::make_unique<std::array<SineCosine, 65536>>();
        for (std::uint32_t a = 0; a < all->size(); ++a) (*all)[a] = rotationBy(static_cast<Bam>(a));
        return all;
    }();
    return (*table)[angle];
}

std::int32_t rounded(Wide scaled) {
    Wide whole = scaled >> 60;
    const Wide rest = scaled - (whole << 60);
    if (rest > one / 2 || (rest == one / 2 && (whole & 1))) ++whole;
    return whole > INT32_MAX || whole < INT32_MIN ? INT32_MIN : static_cast<std::int32_t>(whole);
}

}  // namespace

void retailRotatePair(std::int32_t& x, std::int32_t& z, Bam angle) {
    if (angle == 0) return;
    const SineCosine& turn = rotation(angle);
    const std::int32_t turnedX = rounded(Wide{x} * turn.cosine - Wide{z} * turn.sine);
    z = rounded(Wide{x} * turn.sine + Wide{z} * turn.cosine);
    x = turnedX;
}

}  // namespace vh::sim
