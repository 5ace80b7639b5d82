#pragma once

#include "sim/core/cells.h"
#include "sim/core/fixed.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

// Angles of the simulation. All of it is integer arithmetic: headings decide everything that follows them.
namespace vh::sim {

namespace detail {
// 8192 * sin(i * pi / 256), to the nearest integer.
inline constexpr std::array<std::int16_t, 129> quarterSine = {
    0,    101,  201,  302,  402,  502,  603,  703,  803,  903,  1003, 1102, 1202, 1301, 1401, 1499, 1598,
    1697, 1795, 1893, 1990, 2088, 2185, 2282, 2378, 2474, 2570, 2665, 2760, 2854, 2948, 3042, 3135, 3228,
    3320, 3411, 3503, 3593, 3683, 3773, 3862, 3950, 4038, 4125, 4212, 4297, 4383, 4467, 4551, 4634, 4717,
    4799, 4880, 4960, 5040, 5119, 5197, 5274, 5351, 5427, 5501, 5575, 5649, 5721, 5793, 5863, 5933, 6002,
    6070, 6137, 6203, 6268, 6333, 6396, 6458, 6519, 6580, 6639, 6698, 6755, 6811, 6867, 6921, 6974, 7027,
    7078, 7128, 7177, 7225, 7272, 7317, 7362, 7405, 7448, 7489, 7529, 7568, 7606, 7643, 7679, 7713, 7746,
    7779, 7809, 7839, 7868, 7895, 7921, 7946, 7970, 7993, 8014, 8035, 8054, 8071, 8088, 8103, 8117, 8130,
    8142, 8153, 8162, 8170, 8177, 8182, 8186, 8190, 8191, 8192};
}  // namespace detail

// Returns the sine of the angle, rounded to 512 steps a turn and scaled so that 8192 stands for 1.0.
constexpr std::int32_t sinTable(Bam angle) {
    const std::uint32_t step = (std::uint32_t{angle} + 32) >> 7;
    const std::uint32_t within = step & 255;
    const std::int32_t value = detail::quarterSine[within > 128 ? 256 - within : within];
    return step & 256 ? -value : value;
}
constexpr std::int32_t cosTable(Bam angle) { return sinTable(static_cast<Bam>(angle + 0x4000)); }

// Within a few degrees for pairs below some thousand; flyers turn to their targets by it.
Bam coarseDirection(std::int64_t x, std::int64_t z);

// The heading from the origin to (x, z), whatever unit they count in: right to 4 / 65536 of a turn.
Bam retailDirection(std::int64_t x, std::int64_t z);

// The largest r with r * r <= n. The root of the rounded number is off by one at most, and units take tens of
// thousands of them a tick: eight times as fast as by whole numbers alone.
inline std::uint64_t isqrt64(std::uint64_t n) {
    constexpr std::uint64_t largest = 0xFFFFFFFF;
    const std::uint64_t root =
        std::min(static_cast<std::uint64_t>(std::sqrt(static_cast<double>(n))), largest);
    if (root * root > n) return root - 1;
    return root < largest && (root + 1) * (root + 1) <= n ? root + 1 : root;
}

// In whole map units.
inline std::int64_t distanceBetween(Fixed x0, Fixed z0, Fixed x1, Fixed z1) {
    return static_cast<std::int64_t>(isqrt64(static_cast<std::uint64_t>(distanceSq(x0, z0, x1, z1))));
}

}  // namespace vh::sim
