#include "client/visuals/feature_index.h"

#include "base/numbers.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace vh::client {

namespace {

constexpr float cellSize = 1024;
constexpr std::size_t fewest = 256;  // With fewer items the caller is faster in testing them all.

std::int32_t cellOf(float coordinate) { return toInt32(std::floor(coordinate / cellSize)); }

}  // namespace

void FeatureIndex::rebuild(std::span<const Key> keys) {
    all.resize(keys.size());
    std::iota(all.begin(), all.end(), 0);
    entries.clear();
    for (const std::uint32_t item : all)
        entries.push_back({cellOf(keys[item].z), cellOf(keys[item].x), item});
    if (entries.empty()) return;
    std::ranges::sort(entries);
    minRow = entries.front().row;
    maxRow = entries.back().row;
    const auto [west, east] = std::ranges::minmax(entries, {}, &Entry::col);
    minCol = west.col;
    maxCol = east.col;
}

std::span<const std::uint32_t> FeatureIndex::query(float x0, float z0, float x1, float z1) const {
    const std::int32_t firstCol = std::max(cellOf(x0), minCol), lastCol = std::min(cellOf(x1), maxCol);
    const std::int32_t firstRow = std::max(cellOf(z0), minRow), lastRow = std::min(cellOf(z1), maxRow);
    if (firstCol > lastCol || firstRow > lastRow) return {};
    if (entries.size() < fewest) return all;

    result.clear();
    for (std::int32_t row = firstRow; row <= lastRow; ++row) {
        auto entry = std::ranges::lower_bound(entries, Entry{row, firstCol, 0});
        for (; entry != entries.end() && entry->row == row && entry->col <= lastCol; ++entry)
            result.push_back(entry->item);
        // Sorting most of them would cost more than it saves.
        if (result.size() > all.size() / 2) return all;
    }
    std::ranges::sort(result);
    return result;
}

}  // namespace vh::client
