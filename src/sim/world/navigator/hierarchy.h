#pragma once

#include "sim/core/require.h"
#include "sim/core/shared_array.h"
#include "sim/world/navigator/portal.h"

#include <array>
#include <cstdint>
#include <vector>

// A plane cut into square sectors, so that a long route can be searched over regions and portals in place of
// cells. Sectors are built when somebody needs them, and whoever asks pays; the functions are in
// navigator/grid/sectors.h.
namespace vh::sim::hier {

struct Region {
    std::int32_t cells = 0;
    nav::CellIndex seed = nav::noCell;  // Its first cell, row by row.
    nav::Box box;

    bool operator==(const Region&) const = default;
};

struct Side {
    bool stale = true;            // One of its two sectors has changed since the list was made.
    std::vector<Portal> portals;  // Ascending by `start`.
};

struct Sector {
    std::int32_t version = 0;  // New at every build and never used again; 0 before the first.
    bool dirty = true;         // Regions and labels are older than the map.
    std::vector<Region> regions;
    SharedArray<std::uint16_t> labels;  // The region of each slot; empty before the first build.
    std::array<Side, 2> sides;          // By axis.
};

struct Hierarchy {
    std::int32_t width = 0, height = 0;  // Of the map, in cells.
    std::int32_t shift = 5;  // A sector has 1 << shift cells a side, fewer at the map's far edges.
    std::int32_t cols = 0, rows = 0;
    std::vector<Sector> sectors;  // Row by row.
    std::int32_t versions = 0;    // The last one handed out.

    std::int32_t sectorSide() const { return 1 << shift; }
    std::int32_t sectorOf(Cell cell) const { return (cell.z >> shift) * cols + (cell.x >> shift); }
    // Returns the place of a cell among the labels of its sector.
    std::int32_t slotOf(Cell cell) const {
        const std::int32_t within = sectorSide() - 1;
        return (cell.z & within) << shift | (cell.x & within);
    }
    nav::Box boxOf(std::int32_t sector) const {
        const std::int32_t x = sector % cols << shift, z = sector / cols << shift;
        return nav::Box{x, z, x + sectorSide() - 1, z + sectorSide() - 1}.clipped(width, height);
    }

    Sector& operator[](std::int32_t sector) { return sectors[nav::at(sector)]; }
    const Sector& operator[](std::int32_t sector) const { return sectors[nav::at(sector)]; }

    // Returns the sector beyond the east or south side, or -1 at the edge of the map.
    std::int32_t after(std::int32_t sector, std::uint8_t axis) const {
        if (axis == eastSide) return sector % cols + 1 < cols ? sector + 1 : -1;
        return sector / cols + 1 < rows ? sector + cols : -1;
    }
    // Returns the sector whose east or south side borders on this one, or -1 at the edge of the map.
    std::int32_t before(std::int32_t sector, std::uint8_t axis) const {
        if (axis == eastSide) return sector % cols > 0 ? sector - 1 : -1;
        return sector >= cols ? sector - cols : -1;
    }

    // Returns noRegion for a closed cell and in a sector that is dirty.
    std::uint16_t regionAt(Cell cell) const {
        require(nav::at(sectorOf(cell)) < sectors.size(), "a cell off the map has no region");
        const Sector& sector = (*this)[sectorOf(cell)];
        return sector.dirty ? noRegion : sector.labels[nav::at(slotOf(cell))];
    }
};

}  // namespace vh::sim::hier
