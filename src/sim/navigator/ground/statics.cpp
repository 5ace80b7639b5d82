/*
 * Carries changes of structures and terrain over into the planes. The structures that stand now
 * are compared with the stamps of the last call, and the rectangles that differ are joined with
 * those that the terrain has gathered. Idle planes that are up to date are mended at once, planes
 * under construction store the rectangles for later, and the rest are left to be rebuilt. Only
 * when some plane reports an effect is staticChanged called.
 */
#include "sim/navigator/ground/statics.h"

#include "sim/navigator/ground/notices.h"
#include "sim/navigator/ground/open_cells.h"
#include "sim/navigator/ground/plane_build.h"
#include "sim/navigator/ground/refresh.h"
#include "sim/planes/bodies.h"
#include "sim/planes/footprint.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace vh::sim::nav {

namespace {

// A build that would have more than this many rectangles to catch up with begins again.
constexpr std::size_t maxPendingRects = 4096;

struct MapChanges {
    std::vector<CellRect> rects;
    bool everywhere = false;  // They were too many to be listed.
};

// The yard's state is part of the stamp, so a yard that opens or closes counts as a change
// although the structure has not moved.
std::vector<StructureStamp> standingStructures(World& world) {
    syncUnitLists(world);
    std::vector<StructureStamp> standing;
    standing.reserve(world.roster.immobileIds.size());
    for (const std::int32_t id : world.roster.immobileIds)
        if (const Unit* const unit = world.unit(id); unit && isBody(*unit))
            standing.push_back({id, unit->type, footprintOf(*unit), scriptOf(world, *unit).yardOpen});
    return standing;
}

// Compares the structures with their stamps, and takes the differences over.
void restampStructures(World& world, std::vector<CellRect>& changed) {
    Ground& ground = world.navigator->ground;
    const std::vector<StructureStamp> before = std::exchange(ground.stamps, standingStructures(world));
    const auto count = [&](const StructureStamp& structure, std::int32_t weight) {
        countStructure(world, structure, weight);
        // A changed yard gives -1 and then +1 on the same cells, and the rectangle is listed once
        // for the two.
        if (changed.empty() || changed.back() != structure.cells) changed.push_back(structure.cells);
    };
    // Walks both lists in step, which needs ids in ascending order. With old ids 3 and 5 and new
    // ids 3 (altered) and 7, it takes off old 3, adds new 3, takes off 5 and adds 7.
    auto old = before.begin();
    for (const StructureStamp& structure : ground.stamps) {
        while (old != before.end() && old->id <= structure.id && *old != structure) count(*old++, -1);
        if (old != before.end() && *old == structure) ++old;
        else count(structure, 1);
    }
    while (old != before.end()) count(*old++, -1);
}

MapChanges takeChanges(World& world) {
    MapChanges changes;
    restampStructures(world, changes.rects);
    Terrain& terrain = world.terrain;
    changes.rects.insert(changes.rects.end(), terrain.navigatorChanges.begin(),
                         terrain.navigatorChanges.end());
    terrain.navigatorChanges.clear();
    changes.everywhere = std::exchange(terrain.navigatorChangesOverflow, false);
    return changes;
}

void keepForEndOfBuild(const World& world, Plane& plane, const MapChanges& changes) {
    std::vector<CellRect>& pending = plane.build.pendingRects;
    // With 4000 rectangles pending, 96 more are still appended, while 97 more start the build
    // again.
    if (changes.everywhere || pending.size() + changes.rects.size() > maxPendingRects)
        startBuild(world, plane);
    else pending.insert(pending.end(), changes.rects.begin(), changes.rects.end());
}

}  // namespace

void syncStatic(World& world) {
    const MapChanges changes = takeChanges(world);
    if (changes.rects.empty() && !changes.everywhere) return;
    Ground& ground = world.navigator->ground;
    ++ground.staticSyncs;

    // A plane that is not mended falls behind the epoch, and is built anew when it is next used.
    PlaneChanges effects(ground.planes.size());
    std::vector<Plane*> mended;
    std::uint64_t work = 0;
    for (Plane& plane : ground.planes) {
        if (plane.build.phase != PlaneBuild::Idle) {
            keepForEndOfBuild(world, plane, changes);
        } else if (plane.builtVersion != ground.staticEpoch) {
            // Mending with the latest rectangles alone would hide the earlier changes that this
            // plane has missed.
            continue;
        } else if (changes.everywhere) {
            // The whole plane is reported as changed, but it is not listed as mended, so its
            // version lags and it gets rebuilt.
            effects[at(plane.index)] = {{.box = plane.bounds(), .blocked = true, .opened = true}};
        } else {
            effects[at(plane.index)] = refreshPlane(world, plane, changes.rects, work);
            mended.push_back(&plane);
        }
    }
    ground.planeDebt = std::min(ground.planeDebt + work, maxPlaneDebt);

    if (std::ranges::all_of(effects, [](const auto& list) { return list.empty(); })) return;
    staticChanged(world, effects);
    // The version is taken after staticChanged, so that mended planes match the epoch which that
    // call leaves behind.
    for (Plane* const plane : mended) plane->builtVersion = ground.staticEpoch;
}

}  // namespace vh::sim::nav
