/*
 * Supplies repeatable numbers in pure integer arithmetic: a hash of seed and key, a sine from a
 * table, and clumps of blocks picked by ranking smoothed noise.
 */
#include "data/generator/chance.h"

#include <algorithm>
#include <numeric>

namespace vh::mapgen {

std::uint64_t mix(std::uint64_t seed, Stream stream, std::uint64_t key) {
    std::uint64_t z = (seed ^ static_cast<std::uint64_t>(stream)) + key * 0x9E3779B97F4A7C15;
    z = (z ^ z >> 30) * 0xBF58476D1CE4E5B9;
    z = (z ^ z >> 27) * 0x94D049BB133111EB;
    return z ^ z >> 31;
}

int isin(int angle) {
    static constexpr int quarter[] = {
        0,     402,   804,   1205,  1606,  2006,  2404,  2801,  3196,  3590,  3981,  4370,  4756,
        5139,  5520,  5897,  6270,  6639,  7005,  7366,  7723,  8076,  8423,  8765,  9102,  9434,
        9760,  10080, 10394, 10702, 11003, 11297, 11585, 11866, 12140, 12406, 12665, 12916, 13160,
        13395, 13623, 13842, 14053, 14256, 14449, 14635, 14811, 14978, 15137, 15286, 15426, 15557,
        15679, 15791, 15893, 15986, 16069, 16143, 16207, 16261, 16305, 16340, 16364, 16379, 16384};
    // The table covers a quarter turn. The second and fourth quarters read it backwards, and the
    // second half turn flips the sign: 24576 folds to 8192, entry 32, which gives 11585.
    const int inQuarter = angle & (quarterTurn - 1);
    const int rising = angle & quarterTurn ? quarterTurn - inQuarter : inQuarter;
    const int entry = rising >> 8, part = rising & 255;
    // The last entry is reached only with `part` 0, so nothing is read behind it.
    const int sine = quarter[entry] + (part == 0 ? 0 : (quarter[entry + 1] - quarter[entry]) * part / 256);
    return angle & 2 * quarterTurn ? -sine : sine;
}

Step stepAt(int angle, int length) {
    // The cosine is the sine a quarter turn ahead. `length` must stay below 131072 for the product
    // to fit an int.
    return {length * isin(angle + quarterTurn) / sineUnit, length * isin(angle) / sineUnit};
}

Marks<Block> clumps(const Area<Block>& area, int count, Dice dice) {
    const Grid<Block, int> noise = smoothNoise(area, [&] { return dice.sixteenBits(); });
    std::vector<std::size_t> lowestFirst(noise.values.size());
    std::iota(lowestFirst.begin(), lowestFirst.end(), 0);
    // Stable, so equal values keep the order of the area on every platform.
    std::ranges::stable_sort(lowestFirst, {}, [&](std::size_t i) { return noise.values[i]; });
    // `count` must lie between 0 and the number of blocks.
    lowestFirst.resize(static_cast<std::size_t>(count));
    Marks<Block> marks(area);
    for (const std::size_t i : lowestFirst) marks.values[i] = true;
    return marks;
}

}  // namespace vh::mapgen
