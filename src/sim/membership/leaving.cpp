/*
 * Takes units out of the navigator's records and keeps the counts and lists that mirror them in
 * step. Leaving gives back the slot and the claims first, then the place at the point and in the
 * group, and erases the member last, because the earlier steps still read it. Points are counted
 * by reference and their ids are used again. Anchors and pending commands are kept apart from
 * membership, so they have removals of their own.
 */
#include "sim/membership/leaving.h"

#include "sim/membership/count_down.h"
#include "sim/membership/listing.h"
#include "sim/membership/marks.h"
#include "sim/world/world.h"

#include <algorithm>
#include <utility>

namespace vh::sim::nav {
namespace {

constexpr std::uint64_t noCommand = ~std::uint64_t{0};

void eraseSorted(std::vector<std::int32_t>& ids, std::int32_t id) {
    const auto place = std::ranges::lower_bound(ids, id);
    if (place != ids.end() && *place == id) ids.erase(place);
}

// A slot can outlive its list, and a formation cell is slot 0 of none.
void freePlace(Group& group, const Member& member) {
    const std::size_t slot = at(member.slot);
    if (group.ring.exists()) {
        // Frees the place only if this member still holds it; another may have claimed it since.
        if (group.ring.has(member.slot) && group.ring.claimedBy[slot] == member.unit)
            group.ring.claimedBy[slot] = 0;
    } else if (const auto set = group.slots.find(member.targetCell); set != group.slots.end()) {
        Slots& slots = set->second;
        // The cell is compared because the slot number alone may point into a list that has been
        // made anew.
        if (slot < slots.cells.size() && slots.cells[slot] == member.goalCell) slots.taken[slot] = 0;
    }
}

void leavePoint(Navigator& nav, const Member& member) {
    Point& point = nav.core.points[member.point];
    eraseSorted(point.memberIds, member.unit);
    countDown(point.partCounts, member.partKey);
    point.footprintSum -= at(member.footprintArea);
    // Comes last, since the final release resets the point that the lines above work on.
    releasePoint(nav, member.point);
}

void leaveGroup(World& world, const Member& member) {
    Group& group = world.navigator->core.groups[member.groupId];
    eraseSorted(group.members, member.unit);
    eraseSorted(group.ringMembers, member.unit);
    countDown(group.targetCounts, member.targetCell);
    // The group goes with its last member, so a reference to it must not be used after this call.
    if (group.members.empty()) eraseGroup(world, group);
}

void uncount(Arrival& arrival, std::int32_t id) {
    if (at(id) >= arrival.commandOf.size()) return;
    // Leaving the mark behind makes a second call for the same id do nothing, so no command is
    // counted down twice.
    const std::uint64_t command = std::exchange(arrival.commandOf[at(id)], noCommand);
    // The low 32 bits of the key are the command id.
    if (command != noCommand)
        countDown(arrival.commandCounts, {playerOfSoftKey(command), static_cast<std::uint32_t>(command)});
}

void unlistPoint(Navigator& nav, const CommandKey& key) {
    nav.arrival.contactPoints.erase(key);
    nav.arrival.meetings.erase(key);
    nav.arrival.pendingCommands.erase(key);
    nav.core.points.byKey.erase(key);
}

}  // namespace

void releaseSlot(World& world, Member& member) {
    Core& core = world.navigator->core;
    if (member.slot >= 0) {
        // The claim is found through the goal cell, so it must be removed before that cell is set
        // back to the target below.
        core.points[member.point].claimedCells.remove(
            footprintOn(member, member.goalCell, world.terrain.mapWidth));
        freePlace(core.groups[member.groupId], member);
    }
    member.slot = noSlot;
    member.goalCell = member.targetCell;
    member.spotCell = noCell;
    if (const Unit* const unit = world.unit(member.unit)) markPass(world, *unit, member.goalCell);
}

void dropReservation(Navigator& nav, Member& member) {
    // Entries are pairs of cell and unit, so the old cell is needed to find the one to erase while
    // the member forgets it.
    if (member.reservedCell != noCell)
        nav.steering.reservations.erase({std::exchange(member.reservedCell, noCell), member.unit});
}

void dropStepClaim(Navigator& nav, Member& member) {
    if (member.claimCell != noCell) nav.arrival.cellClaims.erase({member.claimCell, member.unit});
    member.claimCell = member.claimFrom = noCell;
}

void dropAdmission(Navigator& nav, Member& member) {
    nav.openings.admitted.erase(member.unit);
    member.openingRef = noVia;
}

void dropClaims(Navigator& nav, Member& member) {
    dropReservation(nav, member);
    dropStepClaim(nav, member);
    dropAdmission(nav, member);
}

void leave(World& world, std::int32_t id) {
    Navigator& nav = *world.navigator;
    Member* const member = nav.core.members.find(id);
    if (!member) return;
    releaseSlot(world, *member);
    dropClaims(nav, *member);
    nav.steering.asides.erase(id);
    leavePoint(nav, *member);
    leaveGroup(world, *member);
    nav.core.members.erase(id);
}

void addAnchor(Navigator& nav, const Member& member, std::int32_t owner, CellIndex cell) {
    // A unit has at most one anchor. Dropping the old one first also takes it out of the counts of
    // its old destination.
    dropAnchor(nav, member.unit);
    nav.core.anchors.obtain(member.unit) = {owner, cell, member.footprintArea, member.commandKey};
    ++nav.core.anchorCounts[destinationOf(member.commandKey)];
    nav.core.arrivedArea[destinationOf(member.commandKey)] += member.footprintArea;
}

void dropAnchor(Navigator& nav, std::int32_t id) {
    // Erased even when the unit has no anchor.
    nav.steering.returns.erase(id);
    const Anchor* const anchor = nav.core.anchors.find(id);
    if (!anchor) return;
    countDown(nav.core.anchorCounts, destinationOf(anchor->commandKey));
    // Subtracts the area stored in the anchor, which needs no member. The anchor is erased last
    // because both counts read it.
    countDown(nav.core.arrivedArea, destinationOf(anchor->commandKey), anchor->area);
    nav.core.anchors.erase(id);
}

void dropRecords(Navigator& nav, std::int32_t id) {
    dropAnchor(nav, id);
    nav.core.stoodDown.erase(id);
    nav.steering.yields.erase(id);
    nav.steering.parts.erase(id);
    nav.steering.asides.erase(id);
    nav.steering.standstills.erase(id);
    nav.steering.swapTicks.erase(id);
}

void countPending(Navigator& nav, std::int32_t id, std::int32_t player, std::uint32_t commandId) {
    Arrival& arrival = nav.arrival;
    // A unit that was already pending moves from its old command to the new one instead of
    // counting for both.
    uncount(arrival, id);
    // Id 5 in an empty list makes six entries, and those without a command get the mark that
    // uncount passes over.
    if (at(id) >= arrival.commandOf.size()) arrival.commandOf.resize(at(id) + 1, noCommand);
    arrival.commandOf[at(id)] = softKeyOf(player, commandId);
    ++arrival.commandCounts[{player, commandId}];
}

void withdraw(Navigator& nav, std::int32_t id) {
    if (!nav.core.isPending(id)) return;
    nav.core.pendingMarks[at(id)] = 0;
    uncount(nav.arrival, id);
}

// Each call adds a reference that one releasePoint has to take back, also when the point existed
// before.
PointId holdPoint(Navigator& nav, const CommandKey& key) {
    Points& points = nav.core.points;
    const auto [entry, isNew] = points.byKey.try_emplace(key);
    if (isNew && points.unused.empty()) {
        entry->second = static_cast<PointId>(points.pool.size());
        points.pool.append();
    } else if (isNew) {
        // Uses the id of a released point again before the pool grows.
        entry->second = points.unused.back();
        points.unused.pop_back();
    }
    Point& point = points[entry->second];
    point.key = key;
    ++point.refs;
    return entry->second;
}

void releasePoint(Navigator& nav, PointId id) {
    Point& point = nav.core.points[id];
    if (--point.refs > 0) return;
    // Needs the old key, so it comes before the point is reset.
    unlistPoint(nav, point.key);
    point = Point();
    nav.core.points.unused.push_back(id);
}

void movePoint(Navigator& nav, Member& follower, Position to) {
    CommandKey& key = follower.commandKey;
    if (to == Position{key.x, key.z}) return;
    // Removes the entries under the old key before the key changes; afterwards they could not be
    // found. Contacts, meetings and pending entries are not carried over to the new place.
    unlistPoint(nav, key);
    key.x = to.x;
    key.z = to.z;
    // Only this follower's own key moves along, so the keys go on matching only if no other member
    // shares the point.
    nav.core.points[follower.point].key = key;
    nav.core.points.byKey[key] = follower.point;
}

}  // namespace vh::sim::nav
