#include "sim/core/rotation.h"

#include <limits>
#include <memory>

namespace vh::sim {
namespace {

__extension__ using Wide = __int128;

constexpr int fraction = 60;
constexpr Wide one = Wide{1} << fraction;

RotationCoefficients coefficientsOf(std::int16_t angle) {
    // 2 pi / 65536 as a decimal fraction, so that no platform's notion of pi takes part.
    const Wide x = angle * (Wide{9587379924285} * one) / 100000000000000000;
    const Wide square = x * x >> fraction;
    Wide sineTerm = x, cosineTerm = one;
    Wide sine = x, cosine = one;
    for (int j = 1; j <= 18; ++j) {
        sineTerm = -sineTerm * square / one / (2 * j * (2 * j + 1));
        cosineTerm = -cosineTerm * square / one / (2 * j * (2 * j - 1));
        sine += sineTerm;
        cosine += cosineTerm;
    }
    return {static_cast<std::int64_t>(sine), static_cast<std::int64_t>(cosine)};
}

// To the nearest whole number, halves to the even one.
std::int32_t rounded(Wide scaled) {
    // Up from the half first, because a branch on the rest is as good as random; then back from the rare tie.
    Wide whole = (scaled + one / 2) >> fraction;
    if (whole * one - scaled == one / 2 && whole % 2 != 0) --whole;
    if (whole < std::numeric_limits<std::int32_t>::min() || whole > std::numeric_limits<std::int32_t>::max())
        return std::numeric_limits<std::int32_t>::min();
    return static_cast<std::int32_t>(whole);
}

}  // namespace

const RotationCoefficients& retailRotationCoefficients(Bam angle) {
    static const auto table = [] {
        auto all = std::make_unique<RotationCoefficients[]>(65536);
        for (int i = 0; i < 65536; ++i)
            all[static_cast<std::size_t>(i)] = coefficientsOf(static_cast<std::int16_t>(i));
        return all;
    }();
    return table[angle];
}

void retailRotatePair(std::int32_t& x, std::int32_t& z, Bam angle) {
    if (angle == 0 || (x == 0 && z == 0)) return;
    const RotationCoefficients& turn = retailRotationCoefficients(angle);
    const Wide oldX = x, oldZ = z;
    x = rounded(oldX * turn.cosine - oldZ * turn.sine);
    z = rounded(oldX * turn.sine + oldZ * turn.cosine);
}

}  // namespace vh::sim
