/*
 * Clears a way through units that stand in it, in three forms. yieldLane asks arrived units to
 * yield, partLane moves a queue of idle or stranded ones out of a straight strip, and giveWay
 * sends mates aside from a cell that the member has claimed. The last two go through partAll,
 * which finds all the spots before anyone moves. Part counts and the direction of the last parting
 * keep units from being pushed about without end.
 */
#include "sim/navigator/steering/remedies/parting.h"

#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/steering/patience.h"
#include "sim/navigator/steering/remedies/clear_cells.h"
#include "sim/navigator/steering/remedies/part_counts.h"
#include "sim/navigator/steering/remedies/yields.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"

#include <algorithm>
#include <array>

namespace vh::sim::nav {
namespace {

constexpr std::int32_t longestQueue = 16;  // Cells.
// Lower than maxPartings, as these units have no way of their own to gain by moving.
constexpr std::uint8_t maxLanePartings = 3;

// Finds a spot for every blocker, by ascending id, and has all of them part. Returns false when one has no
// spot.
template <class SpotFor>
bool partAll(Mover& mover, Bodies blockers, KeepClear ground, SpotFor&& spotFor) {
    // Sorted because earlier units take the better spots, and the result must not depend on the
    // order in which bodies were found.
    blockers.sort();
    std::array<Cell, Bodies::capacity> spots;
    for (std::size_t i = 0; i < blockers.size(); ++i) {
        const Unit& other = *mover.world.unit(blockers[i]);
        const std::optional<Cell> spot = spotFor(other, ground);
        if (!spot) return false;
        spots[i] = *spot;
        // The ground is a copy that grows with each spot, so no two units are sent to overlapping
        // places.
        ground.add(bodyOf(*other.type).at(*spot));
    }
    for (std::size_t i = 0; i < blockers.size(); ++i) {
        const Unit& other = *mover.world.unit(blockers[i]);
        part(mover.world, other, orderKeyOf(other), spots[i]);
    }
    return true;
}

// A member that cannot reach its goal and has got as near as it can is as good as idle.
bool isStranded(const Mover& mover, std::int32_t id) {
    const Member* const member = mover.nav.core.members.find(id);
    if (!member || !member->cutOff || member->windowMark || !policy(member->missionKind).completes)
        return false;
    return member->state == MemberState::Trapped ||
           (member->state == MemberState::Held && heldFor(*member, mover.now) >= patience::longHold);
}

// Compares with the unit's own order key rather than a member's, so it also serves idle units that
// have no member.
Part partOf(const Navigator& nav, const Unit& unit) {
    const auto found = nav.steering.parts.find(unit.id);
    return found != nav.steering.parts.end() && found->second.orderKey == orderKeyOf(unit) ? found->second
                                                                                           : Part{};
}

bool isPartable(const Mover& mover, std::int32_t id) {
    const Unit* const other = living(mover.world, id);
    if (!other || !mover.world.allied(other->owner, mover.unit.owner) || other->speed != Fixed() ||
        isStructure(*other->type) || other->type->canFly || other->underConstruction)
        return false;
    // A unit with orders may be moved only if it is stranded. Anchored and yielding ones are left
    // to their own rules.
    return !mover.nav.core.anchors.contains(id) && !mover.nav.steering.yields.contains(id) &&
           (other->orders.empty() || isStranded(mover, id)) &&
           partOf(mover.nav, *other).count < maxLanePartings;
}

// A strip as wide as the member that runs along one axis.
struct Lane {
    // The forward direction has to lie along one axis, since the methods take the other axis as
    // the width.
    Cell start, forward;

    Cell sideways() const { return forward.x != 0 ? Cell{0, 1} : Cell{1, 0}; }
    // Both count across the lane.
    std::int32_t offsetOf(Cell cell) const { return forward.x != 0 ? cell.z - start.z : cell.x - start.x; }
    std::int32_t widthOf(Footprint body) const { return forward.x != 0 ? body.z : body.x; }
};

// Returns the units in the lane if all may be asked and there is room for the member behind the last.
std::optional<Bodies> queueIn(const Mover& mover, const Lane& lane) {
    // The member's length along the lane, which is the free run needed past the last blocker.
    const std::int32_t depth = lane.forward.x != 0 ? mover.body.x : mover.body.z;
    Bodies queue;
    std::int32_t lastBlocked = 0;
    for (std::int32_t ahead = 1; ahead <= longestQueue; ++ahead) {
        const Cell cell = lane.start + lane.forward * ahead;
        // Also collects: each body met joins the queue and moves lastBlocked on, even if it was
        // met before. Only a new one is tested, and a full list refuses the lane.
        const auto refuses = [&](std::int32_t id) {
            lastBlocked = ahead;
            const bool isNew = !queue.contains(id);
            queue.add(id);
            return queue.overflowed() || (isNew && !isPartable(mover, id));
        };
        if (!mover.plane.fitsAt(cell) || anyBody(mover.world, mover.body.at(cell), mover.unit.id, refuses))
            break;
        // With depth 2 and bodies met up to 3 cells ahead, the lane is good at 5. An empty queue
        // is no success, because there is nobody to part.
        if (!queue.empty() && ahead >= lastBlocked + depth) return queue;
    }
    return std::nullopt;
}

std::optional<Cell> spotBeside(const Mover& mover, const Lane& lane, const Unit& other,
                               const KeepClear& ground) {
    const Footprint body = bodyOf(*other.type);
    const Cell from = cellOf(other);
    const std::int32_t offset = lane.offsetOf(from), width = lane.widthOf(body),
                       laneWidth = lane.widthOf(mover.body);
    // Compares the middles, doubled to stay in whole numbers. In a lane 3 wide, a unit 1 wide at
    // offset 0 gives 1 < 3 and tries the negative side first.
    const std::int32_t nearer = 2 * offset + width < laneWidth ? -1 : 1;
    const Part last = partOf(mover.nav, other);
    // One cell to either side comes before two. From offset 1 in that lane, shifts of one stay
    // inside, and a shift of 2 reaches offset 3, just outside.
    for (const std::int32_t shift : {nearer, -nearer, 2 * nearer, -2 * nearer}) {
        const Cell way = lane.sideways() * signOf(shift), spot = from + lane.sideways() * shift;
        const bool inLane = offset + shift < laneWidth && offset + shift + width > 0;
        // A unit does not go back against its last parting, or two members could push it to and
        // fro. For two cells, the cell between has to be free as well.
        if (!inLane && way.x * last.dirX + way.z * last.dirZ >= 0 && !ground.meets(body.at(spot)) &&
            yieldFree(mover.world, other, spot) && yieldFree(mover.world, other, from + way))
            return spot;
    }
    return std::nullopt;
}

// Of two mates with equally far to go, the one that has made way more often goes first, then the lower id.
bool mustGiveWay(const Mover& mover, std::int32_t id) {
    const Member* const mate = mover.nav.core.members.find(id);
    const Unit* const other = mate ? living(mover.world, id) : nullptr;
    if (!other || other->speed != Fixed() || mate->groupId != mover.member.groupId ||
        mate->state != MemberState::Held || mover.nav.steering.yields.contains(id) ||
        mate->orderKey != orderKeyOf(*other))
        return false;
    const std::uint32_t ours = mover.field->cellAt(mover.cell), theirs = mover.field->cellAt(cellOf(*other));
    const std::uint8_t ourPartings = partingsOf(mover.nav, mover.member),
                       theirPartings = partingsOf(mover.nav, *mate);
    if (theirs == unreached || theirs < ours || theirPartings >= maxPartings) return false;
    // At equal values, 2 partings go before 1, and with equal partings id 5 goes before id 9. Both
    // mates get the same answer, so they don't send each other away.
    return theirs > ours || ourPartings > theirPartings ||
           (ourPartings == theirPartings && mover.unit.id < id);
}

}  // namespace

bool yieldLane(Mover& mover, Cell blocked) {
    // Only units that have arrived yield, and most jams have none.
    Box around = boxOf(grownBy(mover.body.at(mover.cell), 1));
    around.include(boxOf(mover.body.at(blocked)));
    const auto isAnchored = [&](std::int32_t id) { return mover.nav.core.anchors.contains(id); };
    if (!anyBody(mover.world, {around.minX, around.minZ, around.width(), around.height()}, mover.unit.id,
                 isAnchored))
        return false;

    // The blocked cell needs no via, as the member is heading there already.
    if (requestYield(mover.world, mover.unit, blocked)) return true;
    std::array<Cell, neighbourSteps.size()> directions = neighbourSteps;
    const auto distanceSq = [&](Cell by) { return cellsApartSq(mover.cell + by, mover.goal()); };
    for (auto next = directions.begin(); next != directions.end(); ++next) {
        const auto nearest = std::ranges::min_element(next, directions.end(), {}, distanceSq);
        // Sorts one step at a time and leaves the rest in order, so equal distances keep the order
        // of neighbourSteps.
        std::rotate(next, nearest, nearest + 1);
        const Cell cell = mover.cell + *next;
        // Only cells strictly nearer are tried. With the goal 3 and 4 cells away the own measure
        // is 25: the steps at 13, 18 and 20 are tried, and the one at 25 ends the loop.
        if (distanceSq(*next) >= distanceSq({})) break;
        if (cell == blocked || !step(mover.plane, mover.cell, *next) ||
            !requestYield(mover.world, mover.unit, cell))
            continue;
        setVia(mover, cell, ViaKind::Flow);
        return true;
    }
    return false;
}

bool partLane(Mover& mover, Cell blocked) {
    Cell forward = signsOf(blocked - mover.cell);
    // A diagonal is cut to the axis with the longer way to go. For a way of (2, 7) the x part is
    // dropped, and a tie keeps x.
    if (forward.x != 0 && forward.z != 0) {
        const Cell way = mover.goal() - mover.cell;
        (std::abs(way.x) < std::abs(way.z) ? forward.x : forward.z) = 0;
    }
    KeepClear own;
    own.add(footprintOf(mover.unit));
    // The lane straight ahead first, then one cell to either side, which the member must be able
    // to step to.
    for (const std::int32_t offset : {0, 1, -1}) {
        Lane lane{mover.cell, forward};
        lane.start = mover.cell + lane.sideways() * offset;
        const std::optional<Bodies> queue = queueIn(mover, lane);
        if (!queue || (offset != 0 && !mover.canStep(lane.start - mover.cell))) continue;
        const auto spotFor = [&](const Unit& other, const KeepClear& ground) {
            return spotBeside(mover, lane, other, ground);
        };
        if (!partAll(mover, *queue, own, spotFor)) continue;
        // Set only once the queue has been told to part, so a failed lane leaves the member's
        // course alone.
        if (offset != 0) setVia(mover, lane.start, ViaKind::Flow);
        return true;
    }
    return false;
}

bool giveWay(Mover& mover) {
    const Member& member = mover.member;
    // A claim made from another cell is out of date and gives no right to send anyone away.
    if (member.claimCell == noCell || member.claimFrom != mover.here) return false;
    const Cell claimed = mover.plane.cellOf(member.claimCell);
    const Bodies blockers = bodiesOn(mover.world, mover.unit, claimed);
    // One mate that need not give way spoils it for all, since the claimed cell would stay
    // blocked.
    if (blockers.empty() || blockers.overflowed() ||
        !std::ranges::all_of(blockers, [&](std::int32_t id) { return mustGiveWay(mover, id); }))
        return false;

    KeepClear path;
    // Mates may stand neither where the member is nor where it goes, or they would block it again.
    path.add(mover.body.at(mover.cell));
    path.add(mover.body.at(claimed));
    return partAll(mover, blockers, path, [&](const Unit& other, const KeepClear& ground) {
        // mustGiveWay has found a member for each blocker, so this lookup adds none.
        return clearCell(mover.world, other, mover.nav.core.members[other.id], ground, 1);
    });
}

}  // namespace vh::sim::nav
