#pragma once

#include "sim/core/shared_array.h"
#include "sim/world/navigator/basics.h"
#include "sim/world/navigator/shared_list.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace vh::sim::nav {

// Takes an index into neighbourSteps.
constexpr std::uint32_t lengthOfStep(std::size_t direction) {
    return direction < 4 ? straightCost : diagonalCost;
}

// Returns the cost of the cheapest way between two cells on open ground.
constexpr std::uint32_t openGroundCost(Cell a, Cell b) {
    const auto dx = static_cast<std::uint32_t>(std::max(a.x - b.x, b.x - a.x));
    const auto dz = static_cast<std::uint32_t>(std::max(a.z - b.z, b.z - a.z));
    return straightCost * std::max(dx, dz) + (diagonalCost - straightCost) * std::min(dx, dz);
}

// The values of a flow field: for each cell of a window, the cost of the cheapest way to the goal. They are
// kept in square tiles, so that a field takes memory only where it has been, and so that a tile of the cache
// can serve many fields whose values there differ by a constant.
//
// A field is read while it still grows. It grows from the goal towards `reference`, in the order of value
// plus `estimate`, and a value is final once that sum is within `bound`.
struct RouteGrid {
    struct Tile {
        SharedArray<std::uint32_t> values;  // Row by row. It is empty until the field gets here.
        std::uint32_t offset = 0;           // Added to every value but unreached.
        bool inMask = true;                 // The tile belongs to the field.
        bool expands = true;   // The field computes it itself and does not take it from the cache.
        bool cached = false;   // The values are those of a tile of the cache.
        bool isFinal = false;  // Its values are final whatever the bound.
    };

    Box window;
    std::int32_t stride = 1;  // The width of the map.
    std::int32_t tileShift = 0;
    std::int32_t tileX0 = 0, tileZ0 = 0, tileCols = 0, tileRows = 0;
    SharedList<Tile> tiles;

    std::uint32_t bound = 0;
    Cell reference;
    bool guided = false;    // There is a reference cell.
    bool complete = false;  // Every value is final, and a cell without one cannot be reached.
    bool usable = false;    // It is not complete, but final wherever its members stand.
    bool masked = false;    // Some tiles of the window may not belong to it.
    bool bounded = false;   // It does not cover all the ground from which the goal can be reached.
    bool softMet = false;   // Standing units have raised some value.

    // Lays out a grid without values in which every tile of the window is in the mask.
    void initTiles(std::int32_t mapWidth, const Box& cells, std::int32_t shift) {
        stride = mapWidth;
        window = cells;
        tileShift = shift;
        tileX0 = cells.minX >> shift;
        tileZ0 = cells.minZ >> shift;
        tileCols = cells.empty() ? 0 : (cells.maxX >> shift) - tileX0 + 1;
        tileRows = cells.empty() ? 0 : (cells.maxZ >> shift) - tileZ0 + 1;
        tiles.assign(at(tileCols * tileRows), Tile());
    }

    bool readable() const { return complete || usable; }
    std::size_t tileCells() const { return std::size_t{1} << 2 * tileShift; }

    // Both take a cell of the window.
    std::size_t tileOf(Cell c) const {
        return at(((c.z >> tileShift) - tileZ0) * tileCols + (c.x >> tileShift) - tileX0);
    }
    std::size_t slotOf(Cell c) const {
        const std::int32_t low = (1 << tileShift) - 1;
        return at((c.z & low) << tileShift | (c.x & low));
    }
    // True when all eight neighbours of the cell lie in the window and in its own tile.
    bool amidTile(Cell c) const {
        const std::int32_t low = (1 << tileShift) - 1;
        return ((c.x + 1) & low) > 1 && ((c.z + 1) & low) > 1 && window.grown(-1).contains(c);
    }
    // Returns the cells of a tile that lie in the window.
    Box tileBox(std::size_t tile) const {
        const std::int32_t x = (tileX0 + static_cast<std::int32_t>(tile) % tileCols) << tileShift;
        const std::int32_t z = (tileZ0 + static_cast<std::int32_t>(tile) / tileCols) << tileShift;
        const std::int32_t last = (1 << tileShift) - 1;
        return Box{x, z, x + last, z + last}.within(window);
    }

    // True for the cells that the field may give a value.
    bool inside(Cell c) const { return window.contains(c) && tiles[tileOf(c)].inMask; }
    bool inside(CellIndex cell) const { return inside(cellOf(cell, stride)); }

    // Returns the value as it stands, final or not. Any cell may be asked for, also one off the map.
    std::uint32_t cellAt(Cell c) const {
        if (!window.contains(c)) return unreached;
        const Tile& tile = tiles[tileOf(c)];
        if (tile.values.empty()) return unreached;
        const std::uint32_t value = tile.values[slotOf(c)];
        return value == unreached ? value : value + tile.offset;
    }
    std::uint32_t cellAt(CellIndex cell) const { return cellAt(cellOf(cell, stride)); }

    std::uint32_t estimate(Cell c) const { return guided ? openGroundCost(c, reference) : 0; }

    // Takes the value that cellAt gave for the cell. True when that is final and the field has grown
    // `margin` beyond it.
    bool vouchesFor(Cell c, std::uint32_t value, std::uint32_t margin = 0) const {
        return value != unreached &&
               (complete || tiles[tileOf(c)].isFinal || margin + value + estimate(c) <= bound);
    }
    bool ahead(Cell c, std::uint32_t margin) const { return vouchesFor(c, cellAt(c), margin); }
    bool ahead(CellIndex cell, std::uint32_t margin) const { return ahead(cellOf(cell, stride), margin); }

    // True when the cell has a final value.
    bool settled(Cell c) const { return ahead(c, 0); }
    bool settled(CellIndex cell) const { return ahead(cell, 0); }

    // Returns the value when it is final, else unreached.
    std::uint32_t known(Cell c) const {
        const std::uint32_t value = cellAt(c);
        return vouchesFor(c, value) ? value : unreached;
    }
    std::uint32_t known(CellIndex cell) const { return known(cellOf(cell, stride)); }

    // Calls visit(box) for rectangles that together are the cells `inside`.
    template <class Visit>
    void forEachRect(Visit&& visit) const {
        if (!masked) return visit(window);
        for (std::size_t tile = 0; tile < tiles.size(); ++tile)
            if (tiles[tile].inMask) visit(tileBox(tile));
    }
};

}  // namespace vh::sim::nav
