#pragma once

#include "sim/core/fixed.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>

// Where positions lie on the planes of a map.
namespace vh::sim {

constexpr std::int32_t cellSize = 16;  // map units

// x runs east, z south; cell (x, z) of a plane has the index z * width + x.
struct Cell {
    std::int32_t x = 0, z = 0;
    constexpr bool operator==(const Cell&) const = default;
};

// A cell of the sight planes: 32 map units, two by two cells.
struct SightCell {
    std::int32_t x = 0, z = 0;
    constexpr bool operator==(const SightCell&) const = default;
};

struct CellRect {
    std::int32_t x = 0, z = 0, width = 0, height = 0;
    constexpr bool operator==(const CellRect&) const = default;
};

constexpr bool overlap(const CellRect& a, const CellRect& b) {
    return a.x < b.x + b.width && b.x < a.x + a.width && a.z < b.z + b.height && b.z < a.z + a.height;
}

constexpr Cell cellAt(Fixed x, Fixed z) { return {x.raw() >> 20, z.raw() >> 20}; }
constexpr SightCell sightCellAt(Fixed x, Fixed z) { return {x.raw() >> 21, z.raw() >> 21}; }

// The first cell of a footprint `size` cells long whose centre is here, on either axis.
constexpr std::int32_t firstCell(Fixed centre, std::int32_t size) {
    return static_cast<std::int32_t>((std::int64_t{centre.raw()} - (std::int64_t{size} - 1) * (1 << 19)) >>
                                     20);
}
constexpr Fixed centreOf(std::int32_t firstCell, std::int32_t size) {
    return Fixed::fromInt((2 * firstCell + size) * 8);
}
constexpr CellRect footprintAt(Fixed x, Fixed z, std::int32_t sizeX, std::int32_t sizeZ) {
    return {firstCell(x, sizeX), firstCell(z, sizeZ), sizeX, sizeZ};
}

// What of the rectangle lies on a plane of this size, also when it ends beyond all numbers.
constexpr CellRect clipped(const CellRect& cells, std::int32_t width, std::int32_t height) {
    const auto lengthOn = [](std::int64_t end, std::int32_t begin, std::int32_t size) {
        return static_cast<std::int32_t>(std::clamp<std::int64_t>(end, begin, size)) - begin;
    };
    const std::int32_t left = std::clamp(cells.x, 0, width), top = std::clamp(cells.z, 0, height);
    return {left, top, lengthOn(std::int64_t{cells.x} + cells.width, left, width),
            lengthOn(std::int64_t{cells.z} + cells.height, top, height)};
}

// Calls visit(index) for the cells of the rectangle that lie on a plane of this size, row by row.
template <class Visit>
constexpr void eachCell(const CellRect& cells, std::int32_t width, std::int32_t height, Visit&& visit) {
    const CellRect onPlane = clipped(cells, width, height);
    for (std::int32_t z = onPlane.z; z < onPlane.z + onPlane.height; ++z)
        for (std::int32_t x = onPlane.x; x < onPlane.x + onPlane.width; ++x)
            visit(static_cast<std::size_t>(z) * static_cast<std::size_t>(width) +
                  static_cast<std::size_t>(x));
}

// In whole map units, squared; compare it with squared radii.
constexpr std::int64_t distanceSq(Fixed x0, Fixed z0, Fixed x1, Fixed z1) {
    const std::int64_t dx = std::int64_t{x1.raw()} - x0.raw(), dz = std::int64_t{z1.raw()} - z0.raw();
    // A difference can need 33 bits; its square then leaves 64 bits only unsigned.
    const auto square = [](std::int64_t d) {
        const auto length = static_cast<std::uint64_t>(d < 0 ? -d : d);
        return static_cast<std::int64_t>((length * length) >> 32);
    };
    return square(dx) + square(dz);
}

}  // namespace vh::sim
