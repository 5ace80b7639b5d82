#include "sim/planes/blocking.h"

#include "sim/planes/footprint.h"
#include "sim/planes/search_grades.h"
#include "sim/world/world.h"

#include <algorithm>
#include <vector>

namespace vh::sim {

namespace {

CellRect around(const CellRect& a, const CellRect& b) {
    const std::int32_t x = std::min(a.x, b.x), z = std::min(a.z, b.z);
    return {x, z, std::max(a.x + a.width, b.x + b.width) - x, std::max(a.z + a.height, b.z + b.height) - z};
}

// True when a cell was not yet as wanted.
bool mark(Terrain& terrain, const CellRect& cells, std::uint8_t wanted) {
    bool changed = false;
    std::uint8_t* const overlay = terrain.blockOverlay.data();
    for (std::int32_t z = cells.z; z < cells.z + cells.height; ++z) {
        std::uint8_t* const row = overlay + terrain.landNav.indexOf({cells.x, z});
        changed |=
            std::any_of(row, row + cells.width, [wanted](std::uint8_t cell) { return cell != wanted; });
        std::fill_n(row, cells.width, wanted);
    }
    return changed;
}

}  // namespace

void blockCells(World& world, std::span<const CellRect> rects, bool block) {
    Terrain& terrain = world.terrain;
    if (terrain.blockOverlay.empty()) return;
    std::uint64_t steps = 0;
    CellRect changed;
    for (const CellRect& rect : rects) {
        const CellRect cells = clipped(rect, terrain.mapWidth, terrain.mapHeight);
        if (cells.width == 0 || cells.height == 0 || !mark(terrain, cells, block)) continue;
        changed = steps == 0 ? cells : around(changed, cells);
        ++steps;
    }
    if (steps == 0) return;

    terrain.blockingRevision += steps;
    terrain.noteNavigatorChange(changed);
    for (NavGrid* grid : {&terrain.landNav, &terrain.seaNav, &terrain.hoverNav, &terrain.surfaceNav}) {
        grid->overlayChanged(changed, steps);
    }
    for (const NavClass& each : terrain.classNavs) each.grid.overlayChanged(changed, steps);
    refreshSearchPlanes(world, changed);
}

void blockCells(World& world, const CellRect& cells, bool block) { blockCells(world, {&cells, 1}, block); }

void blockFoot(World& world, const UnitType& type, float x, float z, bool block) {
    std::vector<CellRect> rects;
    eachClosedRect(type, footprintOf(type, Fixed::fromFloat(x), Fixed::fromFloat(z)),
                   [&](const CellRect& cells) { rects.push_back(cells); });
    blockCells(world, rects, block);
}

}  // namespace vh::sim
