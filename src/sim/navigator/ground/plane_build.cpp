#include "sim/navigator/ground/plane_build.h"

#include "sim/navigator/grid/labels.h"
#include "sim/navigator/grid/sectors.h"
#include "sim/navigator/ground/open_cells.h"
#include "sim/navigator/ground/refresh.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace vh::sim::nav {

namespace {

// Returns the end of the next rows that a budget pays for, which are at least one while any are left.
std::int32_t affordableEnd(const Plane& plane, std::uint64_t budget, std::uint64_t rowWork) {
    const std::uint64_t rows = std::max<std::uint64_t>(1, budget / std::max<std::uint64_t>(1, rowWork));
    const std::uint64_t left = at(plane.height - plane.build.cursor);
    return plane.build.cursor + static_cast<std::int32_t>(std::min(rows, left));
}

std::uint64_t advanceOpenCells(World& world, Plane& plane, std::uint64_t budget) {
    PlaneBuild& build = plane.build;
    const std::uint64_t rowWork = at(plane.width);
    const std::int32_t first = build.cursor, end = affordableEnd(plane, budget, rowWork);
    computeRows(world, plane, first, end);
    build.cursor = end;
    if (end == plane.height) {
        build.phase = PlaneBuild::Fits;
        build.cursor = 0;
        build.columnRuns.assign(at(plane.width), 0);
    }
    return at(end - first) * rowWork;
}

// A footprint fits where enough rows in a row have a run of open cells that is long enough. Counting both
// from the far corner of the map makes that one look at each cell, whatever the footprint.
void fitRow(Plane& plane, std::int32_t z) {
    const std::uint8_t* const open = plane.open.data() + plane.indexOf({0, z});
    std::uint8_t* const fits = plane.fits.edit() + plane.indexOf({0, z});
    std::int32_t* const columnRuns = plane.build.columnRuns.data();
    const std::int32_t sizeX = plane.footprintX, sizeZ = plane.footprintZ;
    std::int32_t run = 0;
    for (std::int32_t x = plane.width - 1; x >= 0; --x) {
        run = open[x] != 0 ? run + 1 : 0;
        columnRuns[x] = run >= sizeX ? columnRuns[x] + 1 : 0;
        fits[x] = columnRuns[x] >= sizeZ;
    }
    for (std::int32_t x = 0; x < plane.width; ++x) {
        if (fits[x] != 0) continue;
        plane.fitRows.set(z, x, false);
        plane.fitColumns.set(x, z, false);
    }
}

std::uint64_t advanceFits(Plane& plane, std::uint64_t budget) {
    PlaneBuild& build = plane.build;
    const std::uint64_t rowWork = 2 * at(plane.width);
    const std::int32_t first = build.cursor, end = affordableEnd(plane, budget, rowWork);
    for (; build.cursor < end; ++build.cursor) fitRow(plane, plane.height - 1 - build.cursor);
    if (end == plane.height) startLabels(plane);
    return at(end - first) * rowWork;
}

void finishBuild(World& world, Plane& plane) {
    const PlaneBuild done = std::exchange(plane.build, PlaneBuild());
    plane.builtVersion = plane.changes.completeSince = world.navigator->ground.staticEpoch;
    std::uint64_t unpaid = 0;
    refreshPlane(world, plane, done.pendingRects, unpaid);
}

}  // namespace

void startBuild(const World& world, Plane& plane) {
    plane.width = world.terrain.mapWidth;
    plane.height = world.terrain.mapHeight;
    plane.open.assign(at(plane.width * plane.height), 0);
    plane.fits.assign(plane.open.size(), 0);
    plane.fitRows.fill(plane.height, plane.width);
    plane.fitColumns.fill(plane.width, plane.height);
    plane.changes = {};
    plane.labels.clear();
    plane.components.clear();
    plane.labelCount = 0;
    plane.traffic.clear();
    hier::reset(plane, world.navigator->tuning.sectorShift);
    plane.build = PlaneBuild();
    plane.build.phase = PlaneBuild::OpenCells;
}

std::uint64_t advanceBuild(World& world, Plane& plane, std::uint64_t budget) {
    std::uint64_t work = 0;
    while (work < budget && plane.build.phase != PlaneBuild::Idle) {
        const std::uint64_t left = budget - work;
        if (plane.build.phase == PlaneBuild::OpenCells) work += advanceOpenCells(world, plane, left);
        else if (plane.build.phase == PlaneBuild::Fits) work += advanceFits(plane, left);
        else work += advanceLabels(plane, left);
        if (plane.build.phase == PlaneBuild::Idle) finishBuild(world, plane);
    }
    return std::min(work, budget);
}

std::uint64_t buildPlane(World& world, Plane& plane) {
    startBuild(world, plane);
    return advanceBuild(world, plane, std::numeric_limits<std::uint64_t>::max());
}

}  // namespace vh::sim::nav
