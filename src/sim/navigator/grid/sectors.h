#pragma once

#include "sim/world/navigator/plane.h"

#include <cstdint>
#include <span>

// Building the sectors of a plane. Every function adds what it had to build to `work`: 1 for each cell that
// it looked at and 4 for each that it filled.
namespace vh::sim::hier {

// Lays the sectors out for the plane's size, all of them dirty.
void reset(nav::Plane& plane, std::int32_t shift);

// Marks the sectors whose regions or portals may depend on these cells.
void markDirty(Hierarchy& hierarchy, const nav::Box& changed);

// Finds the regions of a sector anew and gives it a new version.
void build(nav::Plane& plane, std::int32_t sector, std::uint64_t& work);

// Returns the sector, which is built first when it is dirty.
inline const Sector& built(nav::Plane& plane, std::int32_t sector, std::uint64_t& work) {
    if (plane.hierarchy[sector].dirty) build(plane, sector, work);
    return plane.hierarchy[sector];
}

// Returns the portals of a sector's east or south side, none at the edge of the map. Both sectors are built
// afterwards, and the list stays good until one of them is dirty again.
std::span<const Portal> side(nav::Plane& plane, std::int32_t sector, std::uint8_t axis, std::uint64_t& work);

// Returns the column or row of the last cells of a sector before its east or south side.
inline std::int32_t lineOf(const Hierarchy& hierarchy, std::int32_t sector, std::uint8_t axis) {
    const nav::Box box = hierarchy.boxOf(sector);
    return axis == eastSide ? box.maxX : box.maxZ;
}

// Returns the cell at a position of a line that runs along an east or south side.
constexpr Cell cellOnLine(std::uint8_t axis, std::int32_t line, std::int32_t position) {
    return axis == eastSide ? Cell{line, position} : Cell{position, line};
}

// True when the cells on this line and on the next are both passable at the position.
inline bool crosses(const nav::Plane& plane, std::uint8_t axis, std::int32_t line, std::int32_t position) {
    return plane.fitsAt(cellOnLine(axis, line, position)) &&
           plane.fitsAt(cellOnLine(axis, line + 1, position));
}

}  // namespace vh::sim::hier
