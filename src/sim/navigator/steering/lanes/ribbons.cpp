/*
 * Works out the ribbon offsets. shareRibbons collects the mates that will come through the bend
 * recorded in one member, sorts them by how far out they stand, and spreads them evenly over a
 * width that grows with the root of their number. The corner fields of that member must be filled
 * first, and each mate gets a copy of them. ownRibbon instead places a single member by its
 * distance from the centre of its part.
 */
#include "sim/navigator/steering/lanes/ribbons.h"

#include "sim/navigator/fields/descent.h"
#include "sim/navigator/steering/mover.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace vh::sim::nav {
namespace {

constexpr std::int64_t widestRibbon = 32;

bool willTakeBend(const RouteProbe& probe, const Unit& unit, const Member& mate, Cell corner) {
    constexpr std::int32_t farthest = 96, passesWithin = 2;  // Cells.
    if (mate.ribbonOffset != unassignedRibbon || mate.slot < 0 || mate.state == MemberState::Done ||
        bodyOf(*unit.type) != bodyOf(probe.plane) || !isCrowded(*probe.world.navigator, mate) ||
        !isNewBend(mate, corner, probe.plane.width))
        return false;
    Cell cell = cellOf(unit);
    // Follows the field for up to 96 steps and gives up once the corner is out of reach of those
    // left: at the start, a corner 99 cells away is more than 96 + 2.
    for (std::int32_t left = farthest; cellsBetween(cell, corner) <= left + passesWithin && left > 0;
         --left) {
        if (cellsBetween(cell, corner) <= passesWithin) return true;
        const CellIndex next = descend(probe.plane, probe.field, cell, mate.goalCell);
        if (next == noCell) break;
        cell = probe.plane.cellOf(next);
    }
    return false;
}

void copyBend(const Member& from, Member& to) {
    to.cornerCell = from.cornerCell;
    to.cornerExit = from.cornerExit;
    to.cornerSide = from.cornerSide;
    to.cornerInX = from.cornerInX;
    to.cornerInZ = from.cornerInZ;
    to.cornerOutX = from.cornerOutX;
    to.cornerOutZ = from.cornerOutZ;
    // The mate's old pivot did not belong to this ribbon, so it has to search again.
    to.pivotFrom = to.pivotCell = noCell;
}

// Returns the mean position of the members that were given the same order as this one.
Vec centroidOf(World& world, const Member& member) {
    Core& core = world.navigator->core;
    Point& point = core.points[member.point];
    // The first call in a tick sums up all parts of the point, and later calls in that tick reuse
    // the sums.
    if (std::exchange(point.partCentroidTick, world.clock.tick) != world.clock.tick) {
        point.partCentroids.clear();
        for (const std::int32_t id : point.memberIds) {
            const Unit* const unit = world.unit(id);
            if (!unit) continue;
            Point::Centroid& sum = point.partCentroids[core.members[id].partKey];
            sum.sumX += unit->x.floorInt();
            sum.sumZ += unit->z.floorInt();
            ++sum.count;
        }
    }
    const Point::Centroid& sum = point.partCentroids[member.partKey];
    return Vec{sum.sumX, sum.sumZ} / std::max<std::int64_t>(sum.count, 1);
}

}  // namespace

bool isCrowded(const Navigator& nav, const Member& member) {
    constexpr std::int32_t crowd = 32;
    // With 31 in its part, or 257 members at its point, a member is not crowded and gets its
    // offset from ownRibbon.
    return !fights(member.missionKind) && partRefs(nav, member) >= crowd &&
           nav.core.points[member.point].memberIds.size() <= largestRibbonPoint;
}

bool isNewBend(const Member& member, Cell corner, std::int32_t mapWidth) {
    const auto isFar = [&](CellIndex old) {
        // Both the last corner and the last exit must be far, since the same bend may be found
        // again from either end. Without a last bend, both count as far.
        return old == noCell || cellsBetween(cellOf(old, mapWidth), corner) > sameBendWithin;
    };
    return isFar(member.lastCornerCell) && isFar(member.lastCornerExit);
}

void shareRibbons(const RouteProbe& probe) {
    Core& core = probe.world.navigator->core;
    const Member& first = probe.member;
    const Footprint body = bodyOf(probe.plane);
    const Cell corner = probe.plane.cellOf(first.cornerCell);

    std::vector<std::pair<std::int64_t, std::int32_t>> outwards;
    for (const std::int32_t id : core.points[first.point].memberIds) {
        const Unit* const unit = living(probe.world, id);
        if (!unit || (id != first.unit && !willTakeBend(probe, *unit, core.members[id], corner))) continue;
        const Vec entry{first.cornerInX, first.cornerInZ};
        // The key grows with the distance to the outside of the line of entry. With entry (6, 0),
        // side 1 and a unit 10 towards -z, it is 60. Its scale does not matter, for it only sorts,
        // and equal keys fall back on the id.
        outwards.emplace_back(-first.cornerSide * cross(entry, positionOf(*unit) - body.centreAt(corner)),
                              id);
    }
    std::ranges::sort(outwards);

    const auto count = static_cast<std::int64_t>(outwards.size());
    const std::int64_t width = std::min(6 * body.size() * rootOf(count) / 5, widestRibbon);
    for (std::int64_t place = 0; place < count; ++place) {
        Member& mate = core.members[outwards[at(place)].second];
        // Puts each mate in the middle of its share: 100 mates of size 1 get a width of 12, so
        // place 0 gets 0, place 50 gets 6 and place 99 gets 11. An offset of 0 must become
        // noRibbon, for 0 means unassigned.
        const std::int64_t offset = width * (2 * place + 1) / (2 * count);
        mate.ribbonOffset = offset > 0 ? static_cast<std::int16_t>(offset) : noRibbon;
        mate.ribbonTick = probe.world.clock.tick;
        if (&mate != &first) copyBend(first, mate);
    }
}

std::int16_t ownRibbon(const RouteProbe& probe, Cell corner, std::int32_t side) {
    const Footprint body = bodyOf(probe.plane);
    const std::int64_t mates = partRefs(*probe.world.navigator, probe.member);
    const std::int64_t width = std::min(3 * rootOf(mates) * body.size() / 2, widestRibbon);
    const Vec middle = centroidOf(probe.world, probe.member), ahead = body.centreAt(corner) - middle;
    const std::int64_t inwards =
        ahead == Vec{} ? 0
                       : cross(ahead, positionOf(probe.unit) - middle) / lengthOf(ahead) * side / cellSize;
    // The middle of the part gets half the width: 16 mates of size 2 give 12, so the centre gets 6
    // and a unit three cells outwards gets 9.
    const std::int64_t offset = std::clamp<std::int64_t>(width / 2 - inwards, 0, width);
    // outFrom accepts nothing nearer than this for such a member, so a smaller offset could not
    // yield a pivot.
    return offset < 2 * body.size() ? noRibbon : static_cast<std::int16_t>(offset);
}

}  // namespace vh::sim::nav
