/*
 * Works out what makes a step dearer than its length. Crowding comes from prepared counts for each
 * cell, and the cells are searched one by one only where a count may include units that are no
 * obstacle to the field. Avoid zones are measured from the centre of the footprint: still ones as
 * capsules, moving ones as bands that shift with the time the group needs to arrive.
 */
#include "sim/navigator/fields/step_costs.h"

#include "sim/membership/stamps.h"
#include "sim/navigator/ground/soft.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>

namespace vh::sim::nav {
namespace {

// A zone has a fringe of this many map units, so that routes do not graze it.
constexpr std::int64_t fringe = 32;
// Crossing a crowd's path as it comes by is far worse than driving through one that goes the same way.
constexpr std::uint32_t fringeLevel = 2, capsuleLevel = 3, bandLevel = 11;

std::uint32_t capsuleLevelAt(const AvoidZone& zone, std::int64_t x, std::int64_t z) {
    const std::int64_t alongX = zone.bx - zone.ax, alongZ = zone.bz - zone.az;
    std::int64_t dx = x - zone.ax, dz = z - zone.az;
    // Takes the nearest point of the segment; the test also prevents a division by 0 when both
    // ends coincide. For a segment from (0, 0) to (100, 0), the point (150, 40) is clamped to the
    // far end, which leaves (50, 40) and a squared distance of 4100. With radius 40 that is
    // outside 1600 but within 72 * 72 = 5184, so it is fringe.
    if (const std::int64_t lengthSq = alongX * alongX + alongZ * alongZ) {
        const std::int64_t t = std::clamp<std::int64_t>(dx * alongX + dz * alongZ, 0, lengthSq);
        dx -= alongX * t / lengthSq;
        dz -= alongZ * t / lengthSq;
    }
    const std::int64_t distanceSq = dx * dx + dz * dz;
    if (distanceSq <= zone.radius * zone.radius) return capsuleLevel;
    return distanceSq <= (zone.radius + fringe) * (zone.radius + fringe) ? fringeLevel : 0;
}

std::uint32_t bandLevelAt(const AvoidZone& zone, std::int64_t x, std::int64_t z) {
    const std::int64_t dx = x - zone.ax, dz = z - zone.az, dirLen = std::max<std::int64_t>(zone.dirLen, 1);
    const std::int64_t across = std::abs(dx * zone.dirZ - dz * zone.dirX) / dirLen;
    if (across > zone.radius + fringe) return 0;

    // Where the other crowd's rear will be when the group's front gets here.
    const std::int64_t awayX = std::abs(x - zone.bx), awayZ = std::abs(z - zone.bz);
    // Estimates the distance without a root: 300 and 400 give 120 + 400 = 520. The lead is taken
    // off, and a negative rest counts as no time at all.
    const std::int64_t way = std::min(awayX, awayZ) * 2 / 5 + std::max(awayX, awayZ) - zone.lead;
    // The speed has 16 fractional bits, so 131072 is 2 units a tick, and 520 units take 260 ticks.
    // With a dirLen of 60 the rear has then moved 60 * 260 / 30 = 520.
    const std::int64_t ticks = std::max<std::int64_t>(way, 0) * 65536 / std::max<std::int64_t>(zone.speed, 1);
    const std::int64_t rear = dirLen * ticks / 30;

    const std::int64_t along = (dx * zone.dirX + dz * zone.dirZ) / dirLen - rear;
    if (along < -fringe || along > zone.span + fringe) return 0;
    return across <= zone.radius && along >= 0 && along <= zone.span ? bandLevel : fringeLevel;
}

}  // namespace

CrowdingView::CrowdingView(World& w, const Plane& p, const Field& field)
    : world(w), plane(p), key(field.softKey) {
    // Leaves words null, which makes every cell free and active() false.
    if (w.navigator->soft.softCells == 0 || key == softOff) return;
    words = softCountsFor(w.navigator->soft, plane.footprintX, plane.footprintZ).counts.data();
    // Multiplying by 0xFF covers the whole count and not just its lowest bit, so any unit in it
    // sends `at` to byOwners.
    if (field.keyListed) mayBeFriends |= 0xFF * soft_count::keyedAround;
    if (field.alliedList) mayBeFriends |= 0xFF * soft_count::liftableAround;
}

Crowding CrowdingView::byOwners(Cell corner) const {
    const Box body = boxOf({corner.x, corner.z, plane.footprintX, plane.footprintZ});
    const Box around = body.grown(1).within(plane.bounds());
    Crowding crowding = Crowding::Free;
    for (Cell cell{0, around.minZ}; cell.z <= around.maxZ; ++cell.z) {
        for (cell.x = around.minX; cell.x <= around.maxX; ++cell.x) {
            if (!isInTheWay(world, plane.indexOf(cell), key)) continue;
            // Under can be returned at once, but Beside has to wait for the end of the scan, since
            // cells of the surrounding ring come before those of the body.
            if (body.contains(cell)) return Crowding::Under;
            crowding = Crowding::Beside;
        }
    }
    return crowding;
}

std::uint32_t avoidLevel(std::span<const AvoidZone> zones, const Plane& plane, Cell cell) {
    // Moves from the low corner to the centre in map units: cell 10 with a footprint of 2 gives
    // 160 + 16 = 176.
    const std::int64_t x = 16 * cell.x + 8 * plane.footprintX, z = 16 * cell.z + 8 * plane.footprintZ;
    std::uint32_t level = 0;
    for (const AvoidZone& zone : zones)
        level = std::max(level, zone.moving ? bandLevelAt(zone, x, z) : capsuleLevelAt(zone, x, z));
    return level;
}

}  // namespace vh::sim::nav
