#pragma once

#include "sim/membership/occupancy.h"
#include "sim/navigator/rings/geometry.h"

#include <cstdint>

namespace vh::sim::nav {

// Calls test(id) for each cell of the rectangle that holds a body other than `self`, row by row, and returns
// true as soon as it does. A body is met once for each of its cells. Cells off the map hold nobody.
template <class Test>
bool anyBody(const World& world, const CellRect& cells, std::int32_t self, Test&& test) {
    const std::int32_t width = world.terrain.mapWidth;
    const Box box = boxOf(cells).clipped(width, world.terrain.mapHeight);
    for (std::int32_t z = box.minZ; z <= box.maxZ; ++z) {
        for (std::int32_t x = box.minX; x <= box.maxX; ++x) {
            const std::int32_t id = occAt(world, z * width + x);
            if (id != 0 && id != self && test(id)) return true;
        }
    }
    return false;
}
inline bool anyBody(const World& world, const CellRect& cells, std::int32_t self) {
    return anyBody(world, cells, self, [](std::int32_t) { return true; });
}

template <class Visit>
void eachBody(const World& world, const CellRect& cells, std::int32_t self, Visit&& visit) {
    anyBody(world, cells, self, [&](std::int32_t id) {
        visit(id);
        return false;
    });
}

constexpr CellRect grownBy(const CellRect& r, std::int32_t cells) {
    return {r.x - cells, r.z - cells, r.width + 2 * cells, r.height + 2 * cells};
}

// True when isFree(cell) holds for the cell that a step enters and, if it is diagonal, for the two beside it.
template <class IsFree>
bool allOfStep(Cell from, Cell to, IsFree&& isFree) {
    if (!isFree(to)) return false;
    return from.x == to.x || from.z == to.z || (isFree(Cell{to.x, from.z}) && isFree(Cell{from.x, to.z}));
}

}  // namespace vh::sim::nav
