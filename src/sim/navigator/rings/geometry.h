#pragma once

#include "sim/core/trig.h"
#include "sim/world/navigator/basics.h"
#include "sim/world/unit.h"

#include <algorithm>
#include <cstdint>

// Whole map units in 64 bits: wide enough for squares and sums over a crowd, and the same on every machine.
namespace vh::sim::nav {

constexpr std::int32_t cellSize = 16;

struct Vec {
    std::int64_t x = 0, z = 0;

    constexpr bool operator==(const Vec&) const = default;
    constexpr Vec operator+(Vec other) const { return {x + other.x, z + other.z}; }
    constexpr Vec operator-(Vec other) const { return {x - other.x, z - other.z}; }
    constexpr Vec operator*(std::int64_t factor) const { return {x * factor, z * factor}; }
    constexpr Vec operator/(std::int64_t divisor) const { return {x / divisor, z / divisor}; }
    constexpr Vec& operator+=(Vec other) { return *this = *this + other; }
};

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

}  // namespace vh::sim::nav
