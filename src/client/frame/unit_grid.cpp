/*
 * Sorts points into square cells with a counting sort, so that a rectangle query reads one
 * unbroken run of entries for each row of cells. build lets fitTo choose the cell size and the
 * origin, then counts, sums and fills. query changes nothing that build left and writes only to
 * the caller's vectors. The points themselves are not kept, so an answer holds for the positions
 * of the last build.
 */
#include "client/frame/unit_grid.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>
#include <numeric>
#include <utility>

namespace vh::render {

namespace {

constexpr std::uint32_t mostCells = 256, noCell = 0xFFFFFFFF;

bool isFinite(client::WorldPoint point) { return std::isfinite(point.x) && std::isfinite(point.z); }

// Values before the origin land in cell 0, those past the end in the last cell. The clamp comes
// before the cast, which is undefined for a double out of range. `cells` must not be 0, or cells -
// 1 wraps around.
std::uint32_t cellAlong(float value, float origin, float cell, std::uint32_t cells) {
    const double index = (static_cast<double>(value) - origin) / cell;
    return index > 0 ? static_cast<std::uint32_t>(std::min<double>(index, cells - 1)) : 0;
}

}  // namespace

std::uint32_t UnitGrid::columnOf(float x) const { return cellAlong(x, originX, cell, cols); }
std::uint32_t UnitGrid::rowOf(float z) const { return cellAlong(z, originZ, cell, rows); }

void UnitGrid::fitTo(std::span<const client::WorldPoint> points) {
    minX = minZ = std::numeric_limits<float>::infinity();
    maxX = maxZ = -minX;
    for (const client::WorldPoint point : points) {
        if (!isFinite(point)) continue;
        minX = std::min(minX, point.x), maxX = std::max(maxX, point.x);
        minZ = std::min(minZ, point.z), maxZ = std::max(maxZ, point.z);
    }
    cols = rows = 0;
    // Still the infinities from above: no point was finite, and the grid stays without columns.
    if (minX > maxX) return;

    const double extent = std::max(static_cast<double>(maxX) - minX, static_cast<double>(maxZ) - minZ);
    // One cell is held back because the origin is rounded down, so the points may straddle one
    // more cell than their extent fills. An extent of 70000 exceeds 255 * 256 = 65280, so the cell
    // becomes 512.
    for (cell = 256; extent >= (mostCells - 1.0) * cell;) cell *= 2;
    originX = std::floor(minX / cell) * cell;
    originZ = std::floor(minZ / cell) * cell;
    cols = cellAlong(maxX, originX, cell, mostCells) + 1;
    rows = cellAlong(maxZ, originZ, cell, mostCells) + 1;
}

void UnitGrid::build(std::span<const client::WorldPoint> points) {
    count = static_cast<std::uint32_t>(points.size());
    fitTo(points);

    outside.clear();
    cellStart.assign(std::size_t{cols} * rows + 1, 0);
    cellOfEntry.resize(count);
    for (std::uint32_t k = 0; k < count; ++k) {
        if (isFinite(points[k])) {
            cellOfEntry[k] = rowOf(points[k].z) * cols + columnOf(points[k].x);
            // Counted one slot further on, so that the running sum turns counts into starts: cells
            // with 2, 0 and 3 points give 0, 2, 0, 3 and then 0, 2, 2, 5.
            ++cellStart[cellOfEntry[k] + 1];
        } else {
            cellOfEntry[k] = noCell;
            outside.push_back(k);
        }
    }
    std::partial_sum(cellStart.begin(), cellStart.end(), cellStart.begin());
    // The fill advances a copy, since query needs the starts intact.
    cursor = cellStart;
    entries.resize(cellStart.back());
    for (std::uint32_t k = 0; k < count; ++k)
        if (cellOfEntry[k] != noCell) entries[cursor[cellOfEntry[k]]++] = k;
}

void UnitGrid::query(float x0, float z0, float x1, float z1, std::vector<std::uint64_t>& bits,
                     std::vector<std::uint32_t>& out, QueryStats* stats) const {
    QueryStats unasked;
    QueryStats& counted = stats ? *stats : unasked;
    out.clear();

    const bool senseless = std::isnan(x0) || std::isnan(z0) || std::isnan(x1) || std::isnan(z1);
    // Also true when no point is finite, as the bounds are then reversed infinities.
    if (senseless || (x0 <= minX && x1 >= maxX && z0 <= minZ && z1 >= maxZ)) {
        out.resize(count);
        std::iota(out.begin(), out.end(), 0U);
        counted.entries += count;
        return;
    }

    // Marking and reading back sorts the answer at less cost than a sort would.
    bits.resize(std::max<std::size_t>(bits.size(), (count + 63) / 64));
    std::uint32_t firstWord = noCell, endWord = 0;
    const auto mark = [&](std::uint32_t entry) {
        bits[entry / 64] |= std::uint64_t{1} << entry % 64;
        firstWord = std::min(firstWord, entry / 64);
        endWord = std::max(endWord, entry / 64 + 1);
    };
    for (const std::uint32_t entry : outside) mark(entry);
    // columnOf and rowOf clamp, so without this test a rectangle beside the points would pick up
    // the border cells.
    if (cols != 0 && x0 <= x1 && z0 <= z1 && x1 >= minX && x0 <= maxX && z1 >= minZ && z0 <= maxZ) {
        const std::uint32_t left = columnOf(x0), right = columnOf(x1), bottom = rowOf(z1);
        for (std::uint32_t row = rowOf(z0); row <= bottom; ++row) {
            const std::uint32_t first = cellStart[row * cols + left], end = cellStart[row * cols + right + 1];
            for (std::uint32_t i = first; i < end; ++i) mark(entries[i]);
            ++counted.rows;
            counted.cells += right - left + 1;
            counted.entries += end - first;
        }
    }
    // Taking each word out leaves zero behind, as the next query needs. Entry 70 comes back from
    // bit 6 of word 1. With nothing marked, firstWord exceeds endWord and the loop is skipped.
    for (std::uint32_t word = firstWord; word < endWord; ++word)
        for (std::uint64_t left = std::exchange(bits[word], 0); left != 0; left &= left - 1)
            out.push_back(word * 64 + static_cast<std::uint32_t>(std::countr_zero(left)));
}

}  // namespace vh::render
