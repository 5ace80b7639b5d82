#include "sim/planes/terrain.h"

#include <algorithm>
#include <vector>

namespace vh::sim {

// The map is seen from the south and above: ground of height h appears h / 2 units further north. Each corner
// is therefore counted in the sight cell where it appears, and what rises in front of a cell counts for it
// too.
SharedArray<std::uint16_t> sightHeightsOf(std::span<const std::uint8_t> heights, std::int32_t width,
                                          std::int32_t height, std::int32_t seaLevel) {
    const std::int32_t columns = width / 2, rows = height / 2;
    std::vector<HeightRange> cells(static_cast<std::size_t>(columns) * static_cast<std::size_t>(rows),
                                   {255, 0});
    // Adds a height to the one or two sight cells of a row that meet at a corner column.
    const auto count = [&](std::int32_t row, std::int32_t cornerX, std::int32_t value) {
        for (std::int32_t column = std::max((cornerX - 1) >> 1, 0);
             column <= cornerX >> 1 && column < columns; ++column) {
            HeightRange& cell = cells[static_cast<std::size_t>(row * columns + column)];
            cell = cell | HeightRange::of(static_cast<std::uint8_t>(value));
        }
    };

    std::vector<std::int32_t> lastRow(static_cast<std::size_t>(width),
                                      -1);  // where each column was counted last
    for (std::int32_t z = 0; z < height; ++z) {
        for (std::int32_t x = 0; x < width; ++x) {
            const std::int32_t ground = heights[static_cast<std::size_t>(z * width + x)];
            const std::int32_t appears = cellSize * z - ground / 2;
            std::int32_t& last = lastRow[static_cast<std::size_t>(x)];
            if (appears < 0) {
                if (last >= 0) count(last, x, ground);
                continue;
            }
            const std::int32_t row = appears >> 5;
            // A corner counts for less the further down in its row it appears.
            const std::int32_t atBorder = ground * (32 * row + 31) / (appears + 31);
            if (last >= 0) count(last, x, atBorder);
            last = row < rows ? row : -1;
            if (last >= 0) {
                count(row, x, atBorder);
                count(row, x, ground);
            }
        }
    }

    const std::int32_t sea = seaLevel & 0xFF;
    SharedArray<std::uint16_t> plane(cells.size(), 0);
    std::transform(cells.begin(), cells.end(), plane.edit(), [sea](HeightRange cell) {
        const std::int32_t seen = std::max(sea, (2 * cell.highest + cell.lowest) / 3);
        const std::int32_t hides = std::max(sea, (cell.highest + 2 * cell.lowest) / 3);
        return static_cast<std::uint16_t>(seen | hides << 8);
    });
    return plane;
}

}  // namespace vh::sim
