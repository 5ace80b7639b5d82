#include "sim/navigator/ground/planes.h"

#include "sim/membership/listing.h"
#include "sim/navigator/ground/plane_build.h"
#include "sim/planes/footing.h"
#include "sim/planes/placement.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace vh::sim::nav {

namespace {

// From this many planes on, a new key takes the place of an unused one where there is any.
constexpr std::size_t planesKept = 24;
// Planes are built ahead of need only while there are fewer than this, and begun once a second.
constexpr std::size_t planesBuiltAhead = 12;
constexpr Tick lookAheadPeriod = 30;
// A whole build takes no more work than this for each cell of the map.
constexpr std::uint64_t buildWorkOfCell = 8;

Plane* findPlane(Ground& ground, const PlaneKey& key) {
    const auto found =
        std::ranges::find_if(ground.planes, [&](const PlaneKey& other) { return other == key; });
    return found == ground.planes.end() ? nullptr : &*found;
}

// Returns for each plane whether a group, or a registration that waits, needs it.
std::vector<bool> planesInUse(World& world) {
    Navigator& nav = *world.navigator;
    std::vector<bool> used(nav.ground.planes.size());
    for (const Group& group : nav.core.groups) used[at(group.plane)] = true;
    for (const QueuedRegistration& entry : nav.core.queue) {
        const Unit* const unit = world.unit(entry.unit);
        if (!unit || nav.core.pendingMarks[at(entry.unit)] != entry.serial) continue;
        if (const Plane* const wanted = findPlane(nav.ground, planeKeyOf(*unit->type)))
            used[at(wanted->index)] = true;
    }
    return used;
}

Plane* longestUnused(World& world) {
    const std::vector<bool> used = planesInUse(world);
    Plane* oldest = nullptr;
    for (Plane& each : world.navigator->ground.planes) {
        if (used[at(each.index)] || each.build.phase != PlaneBuild::Idle) continue;
        if (!oldest || each.lastUsed < oldest->lastUsed) oldest = &each;
    }
    return oldest;
}

// Drops what others have filed under the index of a plane.
void forgetPlane(Navigator& nav, std::int32_t index) {
    std::erase(nav.ground.planeQueue, index);
    if (at(index) < nav.routes.improveLogs.size())
        nav.routes.improveLogs[at(index)] = {.entries = {}, .droppedVersion = nav.ground.staticEpoch};
}

// Returns the work, which is also counted.
std::uint64_t rebuild(World& world, Plane& plane) {
    Navigator& nav = *world.navigator;
    if (plane.builtVersion != neverBuilt) logImprovement(nav, plane.index, plane.bounds());
    const std::uint64_t work = buildPlane(world, plane);
    nav.work.planeWork += work;
    return work;
}

std::uint64_t buildOn(World& world, Plane& plane, std::uint64_t budget) {
    if (plane.build.phase == PlaneBuild::Idle) startBuild(world, plane);
    const std::uint64_t work = advanceBuild(world, plane, budget);
    world.navigator->work.planeWork += work;
    return work;
}

bool needsPlane(const Unit& unit) {
    const UnitType& type = *unit.type;
    const auto suits = [](std::int32_t size) { return size >= 1 && size <= largestFootprint; };
    return unit.alive() && unit.carrierId == 0 && !type.canFly && !isStructure(type) &&
           suits(type.footprintX) && suits(type.footprintZ);
}

const UnitType* typeWithoutPlane(World& world) {
    const UnitType* served = nullptr;
    for (const Unit& unit : world.roster.units) {
        if (unit.type == served || !needsPlane(unit)) continue;
        if (!findPlane(world.navigator->ground, planeKeyOf(*unit.type))) return unit.type;
        served = unit.type;
    }
    return nullptr;
}

Plane* planeToTrickle(World& world) {
    Ground& ground = world.navigator->ground;
    for (Plane& each : ground.planes)
        if (each.build.phase != PlaneBuild::Idle) return &each;
    if (ground.planes.size() >= planesBuiltAhead || world.clock.tick % lookAheadPeriod != 0) return nullptr;
    const UnitType* const type = typeWithoutPlane(world);
    return type ? &ground.planes[at(planeFor(world, *type))] : nullptr;
}

}  // namespace

PlaneKey planeKeyOf(const UnitType& type) { return {footingOf(type), type.footprintX, type.footprintZ}; }

std::int32_t planeFor(World& world, const UnitType& type) {
    Ground& ground = world.navigator->ground;
    const PlaneKey key = planeKeyOf(type);
    if (const Plane* const known = findPlane(ground, key)) return known->index;

    Plane fresh;
    static_cast<PlaneKey&>(fresh) = key;
    fresh.serial = ++ground.lastPlaneSerial;
    if (Plane* const unused = ground.planes.size() >= planesKept ? longestUnused(world) : nullptr) {
        forgetPlane(*world.navigator, unused->index);
        fresh.index = unused->index;
        *unused = std::move(fresh);
        return unused->index;
    }
    fresh.index = static_cast<std::int32_t>(ground.planes.size());
    return ground.planes.emplace_back(std::move(fresh)).index;
}

bool requestPlane(World& world, std::int32_t index) {
    Ground& ground = world.navigator->ground;
    Plane& wanted = ground.planes[at(index)];
    if (wanted.ready()) return true;

    const std::uint64_t cells = at(world.terrain.mapWidth * world.terrain.mapHeight);
    if (ground.planeBudget > 0 &&
        buildWorkOfCell * cells <= world.navigator->tuning.divided(budget::planes)) {
        ground.planeBudget -= std::min(ground.planeBudget, rebuild(world, wanted));
        return true;
    }
    if (std::ranges::find(ground.planeQueue, index) == ground.planeQueue.end())
        ground.planeQueue.push_back(index);
    return false;
}

void bringUpToDate(World& world, Plane& plane) {
    Ground& ground = world.navigator->ground;
    if (plane.builtVersion != neverBuilt)
        ground.planeDebt = std::min(ground.planeDebt + 2 * plane.fits.size(), maxPlaneDebt);
    rebuild(world, plane);
}

bool advancePlaneBuilds(World& world) {
    Ground& ground = world.navigator->ground;
    const auto isReady = [&](std::int32_t index) { return ground.planes[at(index)].ready(); };
    for (const std::int32_t index : ground.planeQueue)
        if (ground.planeBudget > 0 && !isReady(index))
            ground.planeBudget -= buildOn(world, ground.planes[at(index)], ground.planeBudget);
    return std::erase_if(ground.planeQueue, isReady) > 0;
}

bool tricklePlanes(World& world) {
    Plane* const next = planeToTrickle(world);
    if (!next) return false;
    buildOn(world, *next, budget::planeTrickle);
    return next->ready();
}

}  // namespace vh::sim::nav
