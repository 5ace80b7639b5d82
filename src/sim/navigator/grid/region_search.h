#pragma once

#include "sim/navigator/grid/sectors.h"

#include <cstdint>
#include <functional>
#include <map>
#include <span>
#include <vector>

// Cheapest routes over the regions and portals of a plane.
namespace vh::sim::hier {

// A portal together with the direction in which it is crossed.
struct Crossing {
    Portal portal;
    bool forward = true;  // From A to B.

    std::int32_t fromSector() const { return forward ? portal.sectorA : portal.sectorB; }
    std::uint16_t fromRegion() const { return forward ? portal.regionA : portal.regionB; }
    std::int32_t toSector() const { return forward ? portal.sectorB : portal.sectorA; }
    std::uint16_t toRegion() const { return forward ? portal.regionB : portal.regionA; }

    // The cells on both sides at a position of the portal's run.
    Cell fromCell(const Hierarchy& hierarchy, std::int32_t position) const {
        return cellOnLine(portal.axis, lineOf(hierarchy, portal.sectorA, portal.axis) + !forward, position);
    }
    Cell toCell(const Hierarchy& hierarchy, std::int32_t position) const {
        return cellOnLine(portal.axis, lineOf(hierarchy, portal.sectorA, portal.axis) + forward, position);
    }
};

// Calls visit(crossing) for every way out of a region: east, south, west, north.
template <class Visit>
void forPortals(nav::Plane& plane, std::int32_t sector, std::uint16_t region, std::uint64_t& work,
                Visit&& visit) {
    for (const std::uint8_t axis : {eastSide, southSide})
        for (const Portal& portal : side(plane, sector, axis, work))
            if (portal.regionA == region) visit(Crossing{portal, true});
    for (const std::uint8_t axis : {eastSide, southSide}) {
        const std::int32_t neighbour = plane.hierarchy.before(sector, axis);
        if (neighbour < 0) continue;
        for (const Portal& portal : side(plane, neighbour, axis, work))
            if (portal.regionB == region) visit(Crossing{portal, false});
    }
}

// The regions on the cheapest routes from the starts of a search to its goals.
struct Tree {
    struct Entry {
        std::int32_t sector = 0;
        std::uint16_t region = 0;
        std::int32_t parent = -1;  // A start region has none.
        Crossing crossing;         // From the parent into this region.
        std::uint64_t cost = 0;
    };

    std::vector<Entry> entries;  // A parent stands before its children.
    std::map<RegionKey, std::int32_t> index;
    bool complete = false;  // Every goal was reached.

    // Returns the entry of the cell's region, or null. Any cell may be asked for.
    const Entry* entryAt(const nav::Plane& plane, Cell cell) const;
};

// Returns what a crossing costs on top of `base`, which is the way to the portal and through it.
using ExtraCost = std::function<std::uint64_t(const Crossing& crossing, std::uint64_t base)>;

// Searches from all starts at once until every goal is reached. Cells that are not passable are left out. Of
// equal routes the one through the lower region key wins. It adds 1 to `work` for each region and portal.
Tree search(nav::Plane& plane, std::span<const nav::CellIndex> starts, std::span<const nav::CellIndex> goals,
            std::uint64_t& work, const ExtraCost& extraCost);

}  // namespace vh::sim::hier
