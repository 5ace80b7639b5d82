/*
 * Tests straight tracks by handing trace a condition that each cell must meet: passable ground, no
 * soft block, no avoid zone, or a mix of these. Zones are tested at the middle of the footprint,
 * as a capsule when they stand still and as a travelling band when they move. Only lineClear keeps
 * something between calls, the blocking cell in the member.
 */
#include "sim/navigator/bodies/lines.h"

#include "sim/navigator/ground/soft.h"

#include <algorithm>
#include <cstdlib>

namespace vh::sim::nav {
namespace {

bool inCapsule(const AvoidZone& zone, Vec point) {
    const Vec start{zone.ax, zone.az}, axis = Vec{zone.bx, zone.bz} - start;
    const std::int64_t axisSq = lengthSq(axis);
    Vec nearest = start;
    // Multiplies before it divides, or the integer fraction along the axis would be lost. The
    // clamp keeps the nearest point on the segment, and a zone of no length is a circle round its
    // start.
    if (axisSq > 0) nearest += axis * std::clamp<std::int64_t>(dot(axis, point - start), 0, axisSq) / axisSq;
    return lengthSq(point - nearest) <= square(zone.radius);
}

// The crowd covers the point from the time its front gets there until its rear has left. What counts is where
// it will be when the group arrives.
bool inBand(const AvoidZone& zone, Vec point) {
    constexpr std::int64_t ticksPerDirection = 30;
    if (zone.dirLen == 0 || zone.speed == 0) return false;
    const Vec direction{zone.dirX, zone.dirZ}, fromRear = point - Vec{zone.ax, zone.az};
    if (std::abs(cross(fromRear, direction)) / zone.dirLen > zone.radius) return false;

    const std::int64_t dx = std::abs(point.x - zone.bx), dz = std::abs(point.z - zone.bz);
    // Estimates the distance without a root: 300 by 100 gives 300 + 40 = 340, less the lead.
    const std::int64_t way =
        std::max<std::int64_t>(0, std::max(dx, dz) + 2 * std::min(dx, dz) / 5 - zone.lead);
    // The first quotient is the group's travel time in ticks, and dirLen is what the crowd covers
    // in 30 of them. With a way of 300, a speed of 2 << 16 and a dirLen of 60, that is 150 ticks
    // and a rear at 300; a span of 100 then closes 300 to 400.
    const std::int64_t rear = (way << 16) / zone.speed * zone.dirLen / ticksPerDirection;
    const std::int64_t along = dot(direction, fromRear) / zone.dirLen;
    return rear <= along && along <= rear + zone.span;
}

// True when the track goes through the inside of the cell, and neither begins nor ends in its row or column.
bool crosses(const Track& track, Cell cell) {
    const Vec way = track.to - track.from;
    const Vec low = Vec{cell.x, cell.z} * Track::cellSide, high = low + Vec{Track::cellSide, Track::cellSide};
    const auto between = [](std::int64_t first, std::int64_t last, std::int64_t a, std::int64_t b) {
        return first >= std::min(a, b) && last <= std::max(a, b);
    };
    if (std::abs(way.x) < std::abs(way.z) ? !between(low.z, high.z, track.from.z, track.to.z)
                                          : !between(low.x, high.x, track.from.x, track.to.x))
        return false;

    // Corners strictly on both sides mean that the line cuts the inside; one that only touches a
    // corner or runs along an edge has none on one side. The test above along the longer axis
    // makes sure that the cut lies between the ends of the track.
    bool left = false, right = false;
    for (const Vec corner : {low, Vec{high.x, low.z}, Vec{low.x, high.z}, high}) {
        const std::int64_t side = cross(way, corner - track.from);
        left |= side < 0;
        right |= side > 0;
    }
    return left && right;
}

}  // namespace

bool covers(const AvoidZone& zone, Vec point) {
    return zone.moving ? inBand(zone, point) : inCapsule(zone, point);
}

bool sweep(const Plane& plane, Position from, Position to) {
    return trace(Track(bodyOf(plane), from, to), [&](Cell cell) { return plane.fitsAt(cell); });
}

bool sweep(const Plane& plane, const Unit& unit, Cell to) {
    return sweep(plane, exactly(unit), exactly(bodyOf(plane).centreAt(to)));
}

bool softSweep(World& world, const Group& group, const Plane& plane, Position from, Position to) {
    const SoftView soft(world, plane, group);
    return !soft.active() || trace(Track(bodyOf(plane), from, to),
                                   [&](Cell cell) { return plane.contains(cell) && !soft.blocks(cell); });
}

bool lineClear(World& world, const Unit& unit, Member& member, const Group& group, const Plane& plane,
               Position to) {
    const Footprint body = bodyOf(plane);
    const SoftView soft(world, plane, group);
    const auto isOpen = [&](Cell cell) {
        const auto closes = [&](const AvoidZone& zone) { return covers(zone, body.centreAt(cell)); };
        if (plane.fitsAt(cell) && !soft.blocks(cell) && std::ranges::none_of(group.avoidZones, closes))
            return true;
        member.lineBlockCell = plane.contains(cell) ? plane.indexOf(cell) : noCell;
        return false;
    };

    const Track track(body, exactly(unit), to);
    // Tries the remembered cell and its neighbours first, as a quick way to refuse. It can't prove
    // the line clear, so the full trace still follows if none of them is closed.
    if (member.lineBlockCell != noCell) {
        const Box around =
            boxAround(plane.cellOf(member.lineBlockCell), 1).clipped(plane.width, plane.height);
        for (Cell cell{0, around.minZ}; cell.z <= around.maxZ; ++cell.z)
            for (cell.x = around.minX; cell.x <= around.maxX; ++cell.x)
                if (crosses(track, cell) && !isOpen(cell)) return false;
    }
    // Forgotten before the trace, so that a clear line leaves no cell behind while a closed one
    // records its own through isOpen.
    member.lineBlockCell = noCell;
    return trace(track, isOpen);
}

}  // namespace vh::sim::nav
