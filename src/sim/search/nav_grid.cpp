/*
 * Turns the corner heights of each cell into one byte of ground, then combines ground and overlay
 * into the largest open square that begins at each cell. These clearances are measured in full
 * when first asked for. After that overlayChanged patches them, so it has to hear of each change
 * to either plane. It also stamps the touched tiles with the new revision. Questions about a
 * body's size rest on the clearances, while lines of sight ask the cells themselves.
 */
#include "sim/search/nav_grid.h"

namespace vh::sim {

namespace {

constexpr std::int32_t maxClearance = 15;

// What each height and each slope means under the limits, so that the loop over the cells only looks up.
struct GroundRules {
    enum : std::uint8_t { Steep = 1, Deep = 2, Closed = 4 };
    // Indexed by the lowest corner, the highest corner and the difference of the two. All are
    // bytes, so 256 entries cover every case.
    std::array<std::uint8_t, 256> low{}, high{};
    std::array<std::array<std::uint8_t, 256>, 2> spread{};  // dry, wet

    GroundRules(std::int64_t seaLevel, const NavLimits& limits) {
        const auto softSlope = [](std::int32_t soft, std::int32_t hard) {
            return soft < 0 ? hard / 2 : soft;
        };
        const auto softDepth = [](std::int64_t soft, std::int64_t hard) {
            return soft == 32768 ? hard : soft;
        };
        const std::int64_t softMax = softDepth(limits.badMaxWaterDepth, limits.maxWaterDepth);
        const std::int64_t softMin = softDepth(limits.badMinWaterDepth, limits.minWaterDepth);
        const std::int32_t hard[] = {limits.maxSlope, limits.maxWaterSlope};
        const std::int32_t soft[] = {softSlope(limits.badSlope, limits.maxSlope),
                                     softSlope(limits.badWaterSlope, limits.maxWaterSlope)};
        for (std::size_t i = 0; i < 256; ++i) {
            const auto value = static_cast<std::int32_t>(i);
            // With the sea at 75 and a greatest depth of 20, a lowest corner of 54 closes the cell
            // and 55 does not.
            if (value < seaLevel - limits.maxWaterDepth) low[i] |= Closed;
            if (value < seaLevel - softMax) low[i] |= Deep;
            if (value > seaLevel - limits.minWaterDepth) high[i] |= Closed;
            if (value > seaLevel - softMin) high[i] |= Deep;
            for (const std::size_t wet : {0u, 1u}) {
                if (value > soft[wet]) spread[wet][i] |= Steep;
                // A soft limit above the hard one lifts it: with 10 hard and 15 soft, a cell
                // closes from 16 on.
                if (value > std::max(hard[wet], soft[wet])) spread[wet][i] |= Closed;
            }
        }
    }
};

}  // namespace

NavGrid::NavGrid(std::span<const HeightRange> cells, std::int32_t gridWidth, std::int32_t gridHeight,
                 std::int32_t seaLevel, const Limits& limits)
    : width(gridWidth), height(gridHeight) {
    const auto columns = static_cast<std::size_t>(width), rows = static_cast<std::size_t>(height);
    ground.resize(columns * rows);
    changedTiles.assign(
        CompGrid::tilesAlong(width, CompGrid::tileWidth) * CompGrid::tilesAlong(height, CompGrid::tileHeight),
        revision);

    // Bits of the rules to what the plane holds.
    constexpr std::uint8_t stored[] = {1, 3, 7, 7, 0, 0, 0, 0};
    const GroundRules rules(seaLevel, limits);
    std::uint8_t* out = ground.edit();
    for (const HeightRange& cell : cells) {
        // One corner below the sea is enough for the limits of wet slopes to apply.
        const auto& slopes = rules.spread[cell.lowest < seaLevel];
        // The joined flags pick the entry of stored: 4 and above give 0, so Closed outweighs the
        // rest, and Deep gives 7 with or without Steep.
        const auto spread = static_cast<std::uint8_t>(cell.highest - cell.lowest);
        *out++ = stored[rules.low[cell.lowest] | rules.high[cell.highest] | slopes[spread]];
    }
}

// Size 4 on cell 10 covers 8 to 11, size 3 covers 9 to 11. Only the corner needs a check against
// the border, since clearances count cells beyond the map as closed.
bool NavGrid::fits(Cell middle, std::int32_t size) const {
    if (size <= 1) return open(middle);
    const Cell corner{middle.x - size / 2, middle.z - size / 2};
    return contains(corner) && clearances()[indexOf(corner)] >= size;
}

namespace {

Cell cellOf(float x, float z) { return {toInt32(x) / cellSize, toInt32(z) / cellSize}; }

}  // namespace

bool NavGrid::losBetween(float x0, float z0, float x1, float z1, std::int32_t skipStart,
                         std::int32_t skipEnd) const {
    return empty() || losWalk(cellOf(x0, z0), cellOf(x1, z1), skipStart, skipEnd,
                              [this](Cell cell) { return open(cell); });
}

// Cells outside the map still block the way here. Without an overlay, all cells inside are clear.
bool NavGrid::obstacleLosBetween(float x0, float z0, float x1, float z1, std::int32_t skipStart,
                                 std::int32_t skipEnd) const {
    return empty() || losWalk(cellOf(x0, z0), cellOf(x1, z1), skipStart, skipEnd,
                              [this](Cell cell) { return contains(cell) && !blocked(indexOf(cell)); });
}

void NavGrid::overlayChanged(const CellRect& cells, std::uint64_t steps) {
    // Raised first, because the tiles below are stamped with the new value. It grows even if the
    // rectangle lies wholly off the map.
    revision += steps;
    // A square that reaches the change may begin up to 14 cells before it.
    constexpr std::int32_t before = maxClearance - 1;
    // Grows to the west and north only, as squares extend east and south from their corner. A
    // change of 2 by 2 cells at (20, 20) becomes 16 by 16 from (6, 6).
    const CellRect changed = clipped(
        {cells.x - before, cells.z - before, cells.width + before, cells.height + before}, width, height);
    if (changed.width == 0 || changed.height == 0) return;
    const std::int32_t east = changed.x + changed.width, south = changed.z + changed.height;
    const std::size_t tilesX = CompGrid::tilesAlong(width, CompGrid::tileWidth);
    // Visits each tile the rectangle overlaps: columns 60 to 69 touch tiles 0 and 1.
    for (std::int32_t z = changed.z / CompGrid::tileHeight; z * CompGrid::tileHeight < south; ++z) {
        for (std::int32_t x = changed.x / CompGrid::tileWidth; x * CompGrid::tileWidth < east; ++x) {
            changedTiles[static_cast<std::size_t>(z) * tilesX + static_cast<std::size_t>(x)] = revision;
        }
    }
    // A stale plane is left alone, as the next call of clearances measures all of it anyway.
    if (!clearance.stale) measureClearance(changed);
}

void NavGrid::block(const CellRect& cells, bool blocked) {
    std::uint8_t* const plane = ground.edit();
    eachCell(cells, width, height, [&](std::size_t index) {
        std::uint8_t& value = plane[index];
        // Only the passable bit changes, so the marks of bad terrain outlast a block: 3 becomes 2
        // and then 3 again.
        value = static_cast<std::uint8_t>(blocked ? value & ~Passable : value | Passable);
    });
    overlayChanged(cells);
}

// The first call writes the plane although the method is const, so it must be over before parallel
// readers begin.
const std::uint8_t* NavGrid::clearances() const {
    if (clearance.stale) {
        clearance.cells.resize(ground.size());
        measureClearance({0, 0, width, height});
        clearance.stale = false;
    }
    return clearance.cells.data();
}

// The square at a cell is one larger than the smallest of those at its eastern, southern and south-eastern
// neighbours. So the walk goes west and north, from the cells beyond the rectangle that have not changed.
void NavGrid::measureClearance(const CellRect& cells) const {
    std::uint8_t* const plane = clearance.cells.edit();
    const std::uint8_t* const soil = ground.data();
    const std::uint8_t* const overlay = blockOverlay ? blockOverlay->data() : nullptr;
    const auto columns = static_cast<std::size_t>(width);
    const auto first = static_cast<std::size_t>(cells.x), end = first + static_cast<std::size_t>(cells.width);
    // Stands in for the row south of the map, all zero. It is needed only when the rectangle
    // reaches the last row.
    const std::vector<std::uint8_t> beyond(cells.z + cells.height == height ? columns : 0);

    for (std::int32_t z = cells.z + cells.height - 1; z >= cells.z; --z) {
        const std::size_t start = static_cast<std::size_t>(z) * columns;
        std::uint8_t* const row = plane + start;
        const std::uint8_t* const south = z + 1 < height ? row + columns : beyond.data();
        int east = end < columns ? row[end] : 0, southEast = end < columns ? south[end] : 0;
        for (std::size_t x = end; x-- > first;) {
            // Held to 14 so that the one added below ends at 15 at most.
            const int rest = std::min({int{south[x]}, southEast, maxClearance - 1});
            const bool isOpen = (soil[start + x] & Passable) && !(overlay && overlay[start + x]);
            // Neighbours of 3, 2 and 4 give 3; a closed cell gives 0. The result stays in east, as
            // it is the eastern neighbour of the next cell.
            east = isOpen ? std::min(east, rest) + 1 : 0;
            row[x] = static_cast<std::uint8_t>(east);
            southEast = south[x];
        }
    }
}

// Sizes outside 1 to 15 get the regions of the nearest size in that range. Each size keeps its own
// CompGrid, built on first use and brought up to date on every call.
const CompGrid& NavGrid::components(std::int32_t size) const {
    size = std::clamp(size, 1, maxClearance);
    auto& found = componentCache[static_cast<std::size_t>(size)];
    if (!found) found = std::make_unique<CompGrid>(size);
    found->follow(*this);
    return *found;
}

}  // namespace vh::sim
