/*
 * Keeps members that follow a unit aimed at it as it moves, without a new registration each time.
 * For one member, reseed snaps the target's position to a goal, checks that the group can still
 * serve it, and moves the whole group through reseedGroup when the shift is large enough. That
 * shifts the ring, derives new seeds for the field and, for attacks, takes the members' goals and
 * claimed cells along. When the group no longer fits, reseed returns false and the caller has to
 * register the unit again.
 */
#include "sim/navigator/members/following.h"

#include "sim/membership/kinds.h"
#include "sim/membership/leaving.h"
#include "sim/membership/listing.h"
#include "sim/membership/marks.h"
#include "sim/navigator/ground/planes.h"
#include "sim/navigator/members/goals.h"
#include "sim/navigator/rings/geometry.h"

#include <algorithm>

namespace vh::sim::nav {
namespace {

// Returns the whole cells by which the ring lies behind its target. The goal cell does not tell: beside a
// structure or a cliff it jumps to another side whenever the ground there changes.
Cell lagOf(const Ring& ring, const Unit& target) {
    if (!ring.exists()) return {};
    const Vec lag = positionOf(target) - Vec{ring.centreX, ring.centreZ};
    // Rounds to the nearest cell, with an exact half going towards zero. If cells were 16 wide, 8
    // would give (8 + 7) / 16 = 0, 9 would give 1 and -9 would give -1.
    const auto rounded = [](std::int64_t way) {
        return static_cast<std::int32_t>((way + (way < 0 ? -1 : 1) * (cellSize / 2 - 1)) / cellSize);
    };
    return {rounded(lag.x), rounded(lag.z)};
}

// Moves the ring and returns its firing places.
std::vector<CellIndex> shiftRing(Ring& ring, const Plane& ground, std::int32_t dx, std::int32_t dz) {
    std::vector<CellIndex> firing;
    for (std::size_t place = 0; place < ring.cells.size(); ++place) {
        const Cell old = ground.cellOf(ring.cells[place]), moved{old.x + dx, old.z + dz};
        // A place that would leave the plane keeps its old cell, so the slot numbers that members
        // hold stay valid. Two places can then share a cell, which is why duplicates are dropped
        // below.
        if (ground.contains(moved)) ring.cells[place] = ground.indexOf(moved);
        if (ring.bands[place] == band::firing) firing.push_back(ring.cells[place]);
    }
    ring.centreX += dx * cellSize;
    ring.centreZ += dz * cellSize;
    ring.targetX += static_cast<float>(dx * cellSize);
    ring.targetZ += static_cast<float>(dz * cellSize);
    ring.blocked.clear();
    std::ranges::sort(firing);
    firing.erase(std::unique(firing.begin(), firing.end()), firing.end());
    return firing;
}

// A member with a slot keeps the goal cell that its ring place gave it, and only its target
// changes.
void retarget(World& world, Member& member, CellIndex cell) {
    member.targetCell = cell;
    if (member.slot < 0) member.goalCell = cell;
    member.spotCell = noCell;
    if (const Unit* const unit = world.unit(member.unit)) markPass(world, *unit, member.goalCell);
}

// The slot counts only while the ring still names this unit as its claimant.
void moveWithRing(World& world, const Ring& ring, Member& member) {
    if (!ring.has(member.slot) || ring.claimedBy[at(member.slot)] != member.unit)
        return releaseSlot(world, member);
    CellSet& claimed = world.navigator->core.points[member.point].claimedCells;
    // The old footprint has to be removed before goalCell changes, since it is computed from that
    // cell.
    claimed.remove(footprintOn(member, member.goalCell, world.terrain.mapWidth));
    member.goalCell = ring.cells[at(member.slot)];
    claimed.add(footprintOn(member, member.goalCell, world.terrain.mapWidth));
}

}  // namespace

bool reseed(World& world, Unit& unit, Member& member, const Order& order) {
    Navigator& nav = *world.navigator;
    member.reseedTick = world.clock.tick;
    // With the budget spent the member goes on with its old goal. Returning false would ask for a
    // registration, which draws on the same budget.
    if (nav.core.registerBudget == 0) return true;
    Group& group = nav.core.groups[member.groupId];
    const Unit* const target = world.unit(group.targetId);
    if (!target || group.goalCell == noCell) return false;

    const RegistrationCharge charge(nav);
    const Plane& ground = plane(world, group.plane);
    const GoalFinder finder(world, unit, member.missionKind, ground);
    const Goal goal = finder.snap({target->x, target->z});
    // The group's field serves one component and either cut-off or connected members, so a goal
    // that differs in these needs another group. A trapped member also registers again as soon as
    // its goal moves.
    if (goal.cell == noCell || goal.cutOff != member.cutOff ||
        ground.labelAt(goal.cell) != groupComp(group, ground) ||
        (member.state == MemberState::Trapped && goal.cell != group.goalCell))
        return false;

    // From far away a small move of the target is not worth a new field.
    const Cell to = ground.cellOf(goal.cell), from = ground.cellOf(group.goalCell);
    const Cell lag = lagOf(group.ring, *target);
    const std::int32_t shift = std::max(cellsBetween(from, to), cellsBetween({}, lag));
    // The shift needed grows with distance: a unit 40 cells away waits for 40 / 8 = 5 cells, one
    // 10 cells away for the minimum of 2. Once the target stands still, one cell is enough, so
    // that the final goal is exact.
    if (shift >= std::max(2, cellsBetween(cellOf(unit), to) / 8) || (shift > 0 && target->speed <= Fixed()))
        reseedGroup(world, group, goal.cell, lag.x, lag.z);

    // A guard's own goal is the post named by the order, while its group follows the guarded unit.
    if (member.missionKind == MissionKind::Guard) {
        const CellIndex post = finder.snap({order.x, order.z}).cell;
        if (post != member.targetCell) {
            releaseSlot(world, member);
            retarget(world, member, post);
        }
    }
    movePoint(nav, member, {target->x, target->z});
    return true;
}

void reseedGroup(World& world, Group& group, CellIndex goal, std::int32_t dx, std::int32_t dz) {
    const Plane& ground = plane(world, group.plane);
    group.goalCell = goal;
    group.seeds = group.ring.exists() ? shiftRing(group.ring, ground, dx, dz) : std::vector<CellIndex>();
    // A field grown from a seed in another component could lead members to ground that does not
    // connect with the goal. If no seed is left, the goal itself serves.
    std::erase_if(group.seeds, [&](CellIndex seed) { return ground.labelAt(seed) != ground.labelAt(goal); });
    if (group.seeds.empty()) group.seeds = {goal};
    group.seedRect = {};
    for (const CellIndex seed : group.seeds) group.seedRect.include(ground.cellOf(seed));

    if (group.missionKind == MissionKind::Attack)
        for (const std::int32_t id : group.members) {
            // The ring has moved already, so the slot's cell read here is the new one.
            Member& member = world.navigator->core.members[id];
            moveWithRing(world, group.ring, member);
            retarget(world, member, goal);
        }
    if (group.field != noField) group.refreshWanted = group.reseeded = true;
    listGroup(world, group);
}

}  // namespace vh::sim::nav
