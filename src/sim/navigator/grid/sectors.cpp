/*
 * Splits a plane into square sectors, labels the connected passable cells of each as regions, and
 * lists the portals through which two neighbouring sectors touch. A change merely sets flags,
 * through markDirty. The work waits until side asks for a border, which builds the sectors on both
 * sides if they are dirty and then the list if it is stale. Building a sector numbers its regions
 * anew, so it also makes stale the lists that name them.
 */
#include "sim/navigator/grid/sectors.h"

#include "sim/navigator/grid/run_fill.h"

#include <algorithm>
#include <vector>

namespace vh::sim::hier {

using nav::at;
using nav::Box;
using nav::Plane;

namespace {

// The four portal lists round a sector name its regions.
void staleSides(Hierarchy& hierarchy, std::int32_t sector) {
    // A sector keeps just its east and south lists. The other two belong to the sectors before it,
    // and there is none at the edge of the map.
    for (const std::uint8_t axis : {eastSide, southSide}) {
        hierarchy[sector].sides[axis].stale = true;
        if (const std::int32_t owner = hierarchy.before(sector, axis); owner >= 0)
            hierarchy[owner].sides[axis].stale = true;
    }
}

// Every fitting cell without a label seeds a flood that stays inside the box. The labels must all
// be noRegion and the regions empty beforehand, as build leaves them.
void findRegions(const Plane& plane, const Box& box, Sector& sector) {
    std::uint16_t* const labels = sector.labels.edit();
    const auto labelOf = [&](Cell cell) { return labels + plane.hierarchy.slotOf(cell); };
    const auto isUnfilled = [&](Cell cell) {
        return plane.fits[at(plane.indexOf(cell))] != 0 && *labelOf(cell) == noRegion;
    };
    std::vector<Cell> waiting;
    for (Cell seed{0, box.minZ}; seed.z <= box.maxZ; ++seed.z)
        for (seed.x = box.minX; seed.x <= box.maxX; ++seed.x) {
            if (!isUnfilled(seed)) continue;
            // Taken before the region is added, so that the label is the index of the region.
            const auto label = static_cast<std::uint16_t>(sector.regions.size());
            Region& region = sector.regions.emplace_back();
            region.seed = plane.indexOf(seed);
            for (waiting.push_back(seed); !waiting.empty();) {
                const Box run = nav::nextRun(waiting, box, isUnfilled);
                if (run.empty()) continue;
                // The label is also the mark of a filled cell, so the run must be filled before
                // nextRun looks again, or the flood would not end.
                std::fill_n(labelOf({run.minX, run.minZ}), run.width(), label);
                region.cells += run.width();
                region.box.include(run);
            }
        }
}

// Both sectors must be built already, since the regions are read from their labels. A portal is an
// unbroken stretch of crossings, so its first position tells the regions for all of it.
void buildSide(Plane& plane, std::int32_t sector, std::int32_t neighbour, std::uint8_t axis,
               std::uint64_t& work) {
    Hierarchy& hierarchy = plane.hierarchy;
    const Box box = hierarchy.boxOf(sector);
    const std::int32_t line = lineOf(hierarchy, sector, axis);
    const std::int32_t first = axis == eastSide ? box.minZ : box.minX;
    const std::int32_t last = axis == eastSide ? box.maxZ : box.maxX;

    Side& border = hierarchy[sector].sides[axis];
    std::vector<Portal>& portals = border.portals;
    portals.clear();
    for (std::int32_t position = first; position <= last; ++position) {
        if (!crosses(plane, axis, line, position)) continue;
        // Crossings at 3, 4, 5 and 8 give two portals: start 3 with length 3, and, since 3 + 3 is
        // not 8, start 8 with length 1.
        if (portals.empty() || portals.back().start + portals.back().length != position)
            portals.push_back({.sectorA = sector,
                               .sectorB = neighbour,
                               .regionA = hierarchy.regionAt(cellOnLine(axis, line, position)),
                               .regionB = hierarchy.regionAt(cellOnLine(axis, line + 1, position)),
                               .axis = axis,
                               .start = position,
                               .length = 0});
        ++portals.back().length;
    }
    border.stale = false;
    work += at(last - first + 1);
}

}  // namespace

void reset(Plane& plane, std::int32_t shift) {
    Hierarchy& hierarchy = plane.hierarchy;
    hierarchy.width = plane.width;
    hierarchy.height = plane.height;
    hierarchy.shift = shift;
    // Rounds up, so that a remainder gets a sector of its own: 100 cells with a side of 32 make 4
    // columns, the last 4 cells wide.
    hierarchy.cols = (plane.width + hierarchy.sectorSide() - 1) >> shift;
    hierarchy.rows = (plane.height + hierarchy.sectorSide() - 1) >> shift;
    hierarchy.sectors.assign(at(hierarchy.cols * hierarchy.rows), Sector());
}

void markDirty(Hierarchy& hierarchy, const Box& changed) {
    // A cell more on every side reaches the sectors whose portals end on a changed cell.
    const Box cells = changed.grown(1).clipped(hierarchy.width, hierarchy.height);
    for (std::int32_t row = cells.minZ >> hierarchy.shift; row <= cells.maxZ >> hierarchy.shift; ++row)
        for (std::int32_t col = cells.minX >> hierarchy.shift; col <= cells.maxX >> hierarchy.shift; ++col) {
            hierarchy[row * hierarchy.cols + col].dirty = true;
            staleSides(hierarchy, row * hierarchy.cols + col);
        }
}

void build(Plane& plane, std::int32_t index, std::uint64_t& work) {
    Hierarchy& hierarchy = plane.hierarchy;
    Sector& sector = hierarchy[index];
    sector.regions.clear();
    sector.labels.assign(at(hierarchy.sectorSide() * hierarchy.sectorSide()), noRegion);

    const Box box = hierarchy.boxOf(index);
    findRegions(plane, box, sector);
    work += at(box.width() * box.height());
    for (const Region& region : sector.regions) work += 4 * at(region.cells);
    // The counter is shared by all sectors and reset leaves it alone, so a list kept under an old
    // version is never taken for a current one.
    sector.version = ++hierarchy.versions;
    sector.dirty = false;
    staleSides(hierarchy, index);
}

std::span<const Portal> side(Plane& plane, std::int32_t sector, std::uint8_t axis, std::uint64_t& work) {
    const Side& border = built(plane, sector, work).sides[axis];
    const std::int32_t neighbour = plane.hierarchy.after(sector, axis);
    if (neighbour < 0) return {};
    built(plane, neighbour, work);
    // Tested after both sectors are built, because building either of them makes this very list
    // stale.
    if (border.stale) buildSide(plane, sector, neighbour, axis, work);
    return border.portals;
}

}  // namespace vh::sim::hier
