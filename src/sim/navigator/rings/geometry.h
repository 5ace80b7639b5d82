#pragma once

#include "sim/core/trig.h"
#include "sim/types/unit_type.h"
#include "sim/world/navigator/basics.h"
#include "sim/world/navigator/plane.h"
#include "sim/world/unit.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>

// Whole map units in 64 bits: wide enough for squares and sums over a crowd, and the same on every machine.
namespace vh::sim::nav {

constexpr std::int32_t cellSize = 16;
constexpr std::int64_t widestMap = 1 << 16;  // No two positions are so many map units apart.

constexpr Cell operator+(Cell a, Cell b) { return {a.x + b.x, a.z + b.z}; }
constexpr Cell operator-(Cell a, Cell b) { return {a.x - b.x, a.z - b.z}; }
constexpr Cell operator*(Cell a, std::int32_t factor) { return {a.x * factor, a.z * factor}; }

struct Vec {
    std::int64_t x = 0, z = 0;

    constexpr bool operator==(const Vec&) const = default;
    constexpr Vec operator+(Vec other) const { return {x + other.x, z + other.z}; }
    constexpr Vec operator-(Vec other) const { return {x - other.x, z - other.z}; }
    constexpr Vec operator*(std::int64_t factor) const { return {x * factor, z * factor}; }
    constexpr Vec operator/(std::int64_t divisor) const { return {x / divisor, z / divisor}; }
    constexpr Vec& operator+=(Vec other) { return *this = *this + other; }
};

constexpr std::int64_t square(std::int64_t n) { return n * n; }
constexpr std::int64_t dot(Vec a, Vec b) { return a.x * b.x + a.z * b.z; }
constexpr std::int64_t cross(Vec a, Vec b) { return a.x * b.z - a.z * b.x; }
constexpr std::int64_t lengthSq(Vec v) { return dot(v, v); }
// Returns the square root, rounded down, of a number that is not negative.
inline std::int64_t rootOf(std::int64_t n) {
    return static_cast<std::int64_t>(isqrt64(static_cast<std::uint64_t>(n)));
}
inline std::int64_t lengthOf(Vec v) { return rootOf(lengthSq(v)); }

inline Vec positionOf(const Unit& unit) { return {unit.x.floorInt(), unit.z.floorInt()}; }
constexpr Vec goalOf(const CommandKey& key) { return {key.x.floorInt(), key.z.floorInt()}; }

// The size of a body in cells.
struct Footprint {
    std::int32_t x = 1, z = 1;

    constexpr bool operator==(const Footprint&) const = default;
    constexpr std::int32_t size() const { return std::max(x, z); }
    constexpr std::int32_t span() const { return size() * cellSize; }  // Map units.

    constexpr CellRect at(Cell cell) const { return {cell.x, cell.z, x, z}; }
    constexpr Vec centreAt(Cell cell) const { return {cell.x * cellSize + x * 8, cell.z * cellSize + z * 8}; }
    // Returns the cell of such a body whose middle is at the position.
    constexpr Cell cellAt(Vec centre) const {
        return {firstCell(Fixed::fromInt(saturate32(centre.x)), x),
                firstCell(Fixed::fromInt(saturate32(centre.z)), z)};
    }
    // True when such bodies at the two cells would overlap.
    constexpr bool overlaps(Cell a, Cell b) const { return overlap(at(a), at(b)); }
};
constexpr Footprint bodyOf(const PlaneKey& plane) { return {plane.footprintX, plane.footprintZ}; }
inline Footprint bodyOf(const UnitType& type) { return {type.footprintX, type.footprintZ}; }

// Returns the cell in which a position lies. One that is off the map by less than a cell counts as on it.
constexpr Cell cellUnder(Vec position) {
    return {static_cast<std::int32_t>(position.x / cellSize),
            static_cast<std::int32_t>(position.z / cellSize)};
}
constexpr Box boxAround(Cell cell, std::int32_t cells) {
    return Box{cell.x, cell.z, cell.x, cell.z}.grown(cells);
}
// Returns a box that holds every cell on which the body's middle is within `radius` of the centre.
constexpr Box cellsAround(Vec centre, std::int64_t radius, Footprint body) {
    return boxAround(cellUnder(centre),
                     static_cast<std::int32_t>(std::min(radius, widestMap) / cellSize) + body.size() + 1);
}

// Returns the place of a cell in a table with one entry for each cell of the box, row by row.
constexpr std::size_t slotIn(const Box& box, Cell cell) {
    return at(cell.z - box.minZ) * at(box.width()) + at(cell.x - box.minX);
}
template <class Visit>
constexpr void forCells(const Box& box, Visit&& visit) {
    for (std::int32_t z = box.minZ; z <= box.maxZ; ++z)
        for (std::int32_t x = box.minX; x <= box.maxX; ++x) visit(Cell{x, z});
}

// True when the cell is passable and belongs to the component.
inline bool liesIn(const Plane& plane, std::int32_t label, Cell cell) {
    return label != noLabel && plane.labelAt(cell) == label;
}

}  // namespace vh::sim::nav
