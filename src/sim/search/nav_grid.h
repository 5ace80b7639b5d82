#pragma once

#include "sim/core/cells.h"
#include "sim/core/owned.h"
#include "sim/core/shared_array.h"
#include "sim/search/components.h"

#include <algorithm>
#include <array>
#include <compare>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <span>
#include <vector>

namespace vh::sim {

// What a type of movement can drive over: heights are those of a cell's four corners. Two types with equal
// limits share a grid.
struct NavLimits {
    std::int32_t maxSlope = 0, maxWaterSlope = 0, maxWaterDepth = 0, minWaterDepth = 0;
    std::int32_t badSlope = -1, badWaterSlope = -1;                   // negative: half the hard limit
    std::int32_t badMaxWaterDepth = 32768, badMinWaterDepth = 32768;  // 32768: the hard limit
    auto operator<=>(const NavLimits&) const = default;
};

// The lowest and the highest of the four corners of a cell.
struct HeightRange {
    std::uint8_t lowest = 0, highest = 0;

    static constexpr HeightRange of(std::uint8_t height) { return {height, height}; }
    constexpr HeightRange operator|(HeightRange other) const {
        return {std::min(lowest, other.lowest), std::max(highest, other.highest)};
    }
};

// Where bodies of one type of movement may stand: the ground, which no match changes, and what stands on it.
//
// A map has some thirty of these, so they are kept small: a byte a cell for the ground, which copies share
// for ever, and a byte for the clearance, which follows every building.
class NavGrid {
  public:
    using Limits = NavLimits;

    NavGrid() = default;
    NavGrid(std::span<const HeightRange> cells, std::int32_t width, std::int32_t height,
            std::int32_t seaLevel, const Limits& limits);

    std::int32_t width = 0, height = 0;
    std::uint64_t revision = 1;  // grows with every change of what stands on the grid

    // Planes of the World, which points every copy of a grid to its own.
    const PackedWhenKept<std::uint8_t>* blockOverlay = nullptr;  // non-zero: something stands there
    const SharedArray<std::uint8_t>* roadCells = nullptr;

    bool empty() const { return ground.empty(); }
    bool contains(Cell cell) const { return cell.x >= 0 && cell.z >= 0 && cell.x < width && cell.z < height; }
    std::size_t indexOf(Cell cell) const {
        return static_cast<std::size_t>(cell.z) * static_cast<std::size_t>(width) +
               static_cast<std::size_t>(cell.x);
    }

    // The ground alone. Bad terrain can be driven over but is avoided: 1 is set where a soft limit is passed,
    // 2 when it is one of depth.
    bool passable(std::size_t index) const { return (ground[index] & Passable) != 0; }
    int badTerrain(std::size_t index) const { return ground[index] >> 1; }

    bool blocked(std::size_t index) const { return blockOverlay && (*blockOverlay)[index] != 0; }
    bool open(Cell cell) const {
        return contains(cell) && passable(indexOf(cell)) && !blocked(indexOf(cell));
    }

    // May a square body stand with its middle on this cell? Of an even size, the middle is the south-eastern
    // of the four cells there. Bodies above 15 cells never fit.
    bool fits(Cell middle, std::int32_t size) const;

    // Is the straight way between two points (map units) clear, apart from the cells that close to its ends?
    // The second asks only for what stands there, not for the ground.
    bool losBetween(float x0, float z0, float x1, float z1, std::int32_t skipStart,
                    std::int32_t skipEnd) const;
    bool obstacleLosBetween(float x0, float z0, float x1, float z1, std::int32_t skipStart,
                            std::int32_t skipEnd) const;

    // The overlay changed inside the rectangle, in so many steps.
    void overlayChanged(const CellRect& cells, std::uint64_t steps = 1);

    // Takes ground away for good, wherever isClosed(index) is true. Tell a grid that is in use with
    // overlayChanged.
    template <class Closed>
    void closeWhere(Closed&& isClosed) {
        std::uint8_t* const plane = ground.edit();
        for (std::size_t cell = 0; cell < ground.size(); ++cell)
            if (isClosed(cell)) plane[cell] = static_cast<std::uint8_t>(plane[cell] & ~Passable);
    }

    // Writes the ground itself, for grids without an overlay. What is freed is passable, whatever it was.
    void block(const CellRect& cells, bool blocked);

    // Regions that a body of this size cannot leave. Brought up to date by the call, so parallel passes ask
    // only after somebody else has.
    const CompGrid& components(std::int32_t size) const;

    // For each cell, the side of the largest open square that has its north-western corner there, at most 15.
    const std::uint8_t* clearances() const;

    // When the clearances of a tile, counted row by row, last changed.
    std::uint64_t tileRevision(std::size_t tile) const { return changedTiles[tile]; }

  private:
    static constexpr std::uint8_t Passable = 1;  // the bits above are badTerrain

    void measureClearance(const CellRect& cells) const;

    SharedArray<std::uint8_t> ground;
    // A keyframe goes without: if it shared them, the next building would have to copy thirty planes.
    struct Clearance {
        SharedArray<std::uint8_t> cells;
        bool stale = true;
    };
    mutable NotKept<Clearance> clearance;
    std::vector<std::uint64_t> changedTiles;
    mutable Recomputed<std::array<std::unique_ptr<CompGrid>, 16>> componentCache;  // by size
};

// Walks the cells of a straight line and asks `clear` about each, except the first, the last and those within
// the skipped distances of them.
template <class Clear>
bool losWalk(Cell from, Cell to, std::int32_t skipStart, std::int32_t skipEnd, Clear clear) {
    const std::int64_t dx = std::abs(std::int64_t{to.x} - from.x), dz = std::abs(std::int64_t{to.z} - from.z);
    const std::int32_t stepX = from.x < to.x ? 1 : -1, stepZ = from.z < to.z ? 1 : -1;
    const auto within = [](Cell a, Cell b, std::int32_t distance) {
        return std::max(std::abs(std::int64_t{a.x} - b.x), std::abs(std::int64_t{a.z} - b.z)) <= distance;
    };
    std::int64_t error = dx - dz;
    for (Cell at = from; at != to;) {
        const std::int64_t twice = 2 * error;
        if (twice >= -dz) {
            error -= dz;
            at.x += stepX;
        }
        if (twice <= dx) {
            error += dx;
            at.z += stepZ;
        }
        if (at == to) break;
        if (!within(at, from, skipStart) && !within(at, to, skipEnd) && !clear(at)) return false;
    }
    return true;
}

}  // namespace vh::sim
