#include "sim/navigator/ground/refresh.h"

#include "sim/navigator/grid/clusters.h"
#include "sim/navigator/grid/relabel.h"
#include "sim/navigator/grid/sectors.h"
#include "sim/navigator/ground/open_cells.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim::nav {

namespace {

// Changes that are farther apart than this and a footprint cannot see each other while they are relabelled.
constexpr std::int32_t clusterMargin = 9;

bool footprintIsOpen(const Plane& plane, Cell corner) {
    if (corner.x + plane.footprintX >= plane.width || corner.z + plane.footprintZ >= plane.height)
        return false;
    for (std::int32_t z = corner.z; z < corner.z + plane.footprintZ; ++z) {
        const std::uint8_t* const row = plane.open.data() + plane.indexOf({corner.x, z});
        if (std::find(row, row + plane.footprintX, 0) != row + plane.footprintX) return false;
    }
    return true;
}

// Tests every footprint that touches the cells again.
void refit(Plane& plane, const CellRect& cells, FitChanges& changes, std::uint64_t& work) {
    const std::int32_t moreX = plane.footprintX - 1, moreZ = plane.footprintZ - 1;
    const CellRect corners{cells.x - moreX, cells.z - moreZ, cells.width + moreX, cells.height + moreZ};
    eachCell(corners, plane.width, plane.height, [&](std::size_t i) {
        const auto index = static_cast<CellIndex>(i);
        const Cell corner = plane.cellOf(index);
        const bool fits = footprintIsOpen(plane, corner);
        work += at(plane.footprintX * plane.footprintZ);
        if (fits == plane.fitsAt(index)) return;
        plane.fits.edit()[i] = fits;
        plane.fitRows.set(corner.z, corner.x, fits);
        plane.fitColumns.set(corner.x, corner.z, fits);
        (fits ? changes.opened : changes.closed).push_back(index);
        changes.box.include(corner);
    });
}

}  // namespace

std::vector<StaticChange> refreshPlane(World& world, Plane& plane, std::span<const CellRect> changed,
                                       std::uint64_t& work) {
    std::vector<StaticChange> records;
    const std::int32_t margin = std::max(plane.footprintX, plane.footprintZ) + clusterMargin;
    for (const std::vector<CellRect>& cluster : clusterRects(changed, margin)) {
        for (const CellRect& cells : cluster) work += computeCells(world, plane, cells);
        FitChanges changes;
        for (const CellRect& cells : cluster) refit(plane, cells, changes, work);
        if (changes.box.empty()) continue;

        plane.changes.add(plane.builtVersion, changes.box);
        hier::markDirty(plane.hierarchy, changes.box);
        work += relabel(plane, changes, world.navigator->ground.floodMarks);
        records.push_back(
            {.box = changes.box, .blocked = !changes.closed.empty(), .opened = !changes.opened.empty()});
    }
    return records;
}

}  // namespace vh::sim::nav
