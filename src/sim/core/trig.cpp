#include "sim/core/trig.h"

#include <bit>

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
    // Without a branch it takes half the time: the side is as good as random.
    for (const std::int32_t step : steps) {
        const std::int64_t alongX = x >> shift, alongY = y >> shift;
        const std::int64_t mask = y > 0 ? 0 : -1;  // all bits: the other side, every sign turned round
        const auto onSide = [mask](std::int64_t value) { return (value ^ mask) - mask; };
        angle += static_cast<std::int32_t>(onSide(step));
        y -= onSide(alongX);
        x += onSide(alongY);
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

}  // namespace vh::sim
