/*
 * Gives a unit a member record for its current order and ties it to a point, which units with the
 * same command key share, and to a group, which shares a goal region and a field. requestRegister
 * tries at once and queues the unit when its plane is not ready or the tick's budget is spent, and
 * drainRegistrations works through that queue later. Both go through tryToRegister, which
 * withdraws a waiting entry, runs a Registration and charges its cost. Registration takes its
 * steps in a fixed order, as each reads what the ones before it have filled in.
 */
#include "sim/navigator/members/registration.h"

#include "sim/membership/kinds.h"
#include "sim/membership/leaving.h"
#include "sim/membership/listing.h"
#include "sim/membership/marks.h"
#include "sim/membership/new_group.h"
#include "sim/membership/stamps.h"
#include "sim/navigator/arrival/shared_areas.h"
#include "sim/navigator/bodies/lines.h"
#include "sim/navigator/ground/planes.h"
#include "sim/navigator/members/goals.h"
#include "sim/types/unit_type.h"
#include "sim/world/unit_facts.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace vh::sim::nav {
namespace {

// Followers of one target count as one command, whoever sent them.
std::uint32_t commandIdOf(const Order& order, MissionKind kind) {
    // The mark sets bit 30, so followers of unit 5 get 0x40000005, apart from small tick and
    // convoy numbers. Orders without a convoy are grouped by the tick of issue.
    constexpr std::uint32_t followerMark = 0x40000000;
    if (policy(kind).follows) return followerMark | static_cast<std::uint32_t>(order.targetId);
    return order.convoyId == -1 ? order.issueTick : static_cast<std::uint32_t>(order.convoyId);
}

// The convoys of selection orders have their top bit set.
bool isSelectionOrder(std::uint32_t commandId) { return static_cast<std::int32_t>(commandId) < -1; }

// Keeps the list ascending and free of duplicates, which the binary searches over members and
// seeds depend on.
void insertSorted(std::vector<std::int32_t>& list, std::int32_t value) {
    const auto place = std::ranges::lower_bound(list, value);
    if (place == list.end() || *place != value) list.insert(place, value);
}

// Makes the member for a unit's current order, in place of any that it has.
class Registration {
  public:
    Registration(World& w, const Unit& u) : world(w), unit(u) {}

    void run() {
        // The old point outlives the old member, or a unit that registers anew could lose the layout.
        const std::optional<PointId> oldPoint = leaveOldMember();
        Member& member = makeMember();
        // Fills in commandKey, from which holdPoint finds the point. That point must be set before
        // joinGroup, where raiseAreaSize reads its refs.
        findGoal(member);
        member.point = holdPoint(nav, member.commandKey);
        if (oldPoint) releasePoint(nav, *oldPoint);
        joinPoint(member);
        joinGroup(member);
        // Comes after joinGroup, which can still replace the goal cell of an attacker.
        markPass(world, unit, member.goalCell);
        ++nav.stats.registrations;
    }

  private:
    // What a member keeps when it registers again for the same order. A map that changes every second must
    // not restart its clocks.
    struct Memory {
        Tick stuckSince = never, cutOffTick = never;
        bool alone = false;
    };

    std::optional<PointId> leaveOldMember() {
        std::optional<PointId> point;
        if (const Member* const old = nav.core.members.find(unit.id)) {
            // The memory carries over only within the same order; a new one starts with fresh
            // clocks.
            if (old->orderKey == orderKey)
                memory = {old->stuckSince, old->cutOff ? old->cutOffTick : never, old->alone};
            point = holdPoint(nav, old->commandKey);
            leave(world, unit.id);
        }
        // These run for a unit without an old member too, since it can have an anchor or a stamp
        // from standing still.
        dropAnchor(nav, unit.id);
        nav.core.stoodDown.erase(unit.id);
        unstamp(nav.soft, unit.id);
        return point;
    }

    Member& makeMember() const {
        Member& member = nav.core.members.obtain(unit.id);
        member.unit = unit.id;
        member.orderKey = orderKey;
        member.missionKind = kind;
        member.partKey = static_cast<std::uint32_t>(order.commandId);
        member.footprintX = ground.footprintX;
        member.footprintZ = ground.footprintZ;
        member.footprintArea = ground.footprintX * ground.footprintZ;
        member.alone = memory.alone;
        member.stuckSince = memory.stuckSince;
        // Both epochs start at the present state of the ground, so only later changes of the map
        // count as news for this member.
        member.cutOffEpoch = member.trappedEpoch = nav.ground.staticEpoch;
        member.registerTick = member.reseedTick = member.cutOffTick = now;
        member.liveTick = member.standTick = member.progressTick = member.stepTick = member.windowTick = now;
        member.cutValueTick = member.cutSeenTick = now;
        member.courseHeading = member.courseBase = member.drift = static_cast<Bam>(unit.heading);
        return member;
    }

    Position wantedPosition() const {
        // If the followed unit is gone, the choice falls through to the position stored in the
        // order.
        if (const Unit* const target = policy(kind).follows ? world.unit(order.targetId) : nullptr)
            return {target->x, target->z};
        if (const auto& park = order.goalArea; park && park->parkSet)
            return {centreOf(park->parkCellX, ground.footprintX),
                    centreOf(park->parkCellZ, ground.footprintZ)};
        return order.goalSnapped ? Position{order.snappedGoalX, order.snappedGoalZ}
                                 : Position{order.x, order.z};
    }

    void findGoal(Member& member) {
        std::uint32_t commandId = commandIdOf(order, kind);
        Position wanted = wantedPosition();
        if (kind == MissionKind::Move && isSelectionOrder(commandId))
            sharedArea(nav, unit.owner, commandId, wanted.x, wanted.z);

        const GoalFinder finder(world, unit, kind, ground);
        seeds = finder.areaCells();
        goal = seeds.empty() ? finder.snap(wanted) : Goal{finder.firstFree(seeds)};
        // An order for an area seeds the field with all its listed cells, and one for a point with
        // the goal alone. Without a goal the seeds stay empty.
        if (seeds.empty() && goal.cell != noCell) seeds = {goal.cell};
        // A guard walks to the post in its order, whereas the group is built around the guarded
        // unit's cell in goal.
        member.targetCell = member.goalCell =
            kind == MissionKind::Guard ? finder.snap({order.x, order.z}).cell : goal.cell;
        member.cutOff = goal.cutOff;
        member.originCell = goal.origin;
        // The earlier tick wins: a unit cut off since tick 100 that registers again at 400 for the
        // same order keeps 100.
        if (goal.cutOff) member.cutOffTick = std::min(memory.cutOffTick, now);

        // A crowd that is sent into a lake lines up on the shore.
        constexpr std::int32_t slightShift = 4;  // cells
        // A goal 5 cells off replaces the wanted position with the middle of its cell, so units
        // snapped to one cell get the same key. Up to 4 cells off, the position stays as ordered
        // and small differences between units do not split the command.
        if (goal.cell != noCell &&
            cellsBetween(ground.cellOf(goal.cell), finder.cellUnder(wanted)) > slightShift)
            wanted = middleOf(ground, goal.cell);
        // A kind that does not share puts ~unit.id in place of the owner, so unit 7 gives -8, and
        // no two such units have the same key.
        member.commandKey = {policy(kind).shares ? unit.owner : ~unit.id, commandId, wanted.x, wanted.z};
    }

    void joinPoint(const Member& member) const {
        Point& point = nav.core.points[member.point];
        insertSorted(point.memberIds, unit.id);
        // Unlike the sorted list, the two sums do not notice a repeat, so this must run once per
        // registration.
        ++point.partCounts[member.partKey];
        point.footprintSum += at(member.footprintArea);
        // Units that a factory sends to one place come one by one, so those who are there count too. Each new
        // number costs whoever settles a look at the whole crowd: it may not change with every arrival.
        const auto arrived = nav.core.arrivedArea.find(destinationOf(member.commandKey));
        // Three members of 2 by 2 cells and an arrived area of 8 make 12 + 8 = 20.
        point.crowdArea = static_cast<std::int64_t>(point.footprintSum) +
                          (arrived != nav.core.arrivedArea.end() ? arrived->second : 0);
    }

    void joinGroup(Member& member) const {
        Group& group = groupFor(member);
        member.groupId = group.id;
        insertSorted(group.members, unit.id);
        // Cut-off attackers stay out of ringMembers, as they cannot reach the places around the
        // target.
        if (kind == MissionKind::Attack && !goal.cutOff) insertSorted(group.ringMembers, unit.id);
        // An attacker that joins an existing group takes over its goal, even if its own snap gave
        // a slightly different cell.
        if (kind == MissionKind::Attack) member.targetCell = member.goalCell = group.goalCell;

        const bool isNew = group.members.size() == 1;
        // Followers share one target, so the first member's seeds serve for all. In other groups
        // each member adds its own.
        if (isNew || !policy(kind).follows)
            for (const CellIndex seed : seeds) {
                insertSorted(group.seeds, seed);
                group.seedRect.include(ground.cellOf(seed));
            }
        if (!policy(kind).follows && goal.cell != noCell) {
            ++group.targetCounts[goal.cell];
            raiseAreaSize(nav, group, member);
        }
        // The group is listed once its seeds are in place.
        if (isNew) listGroup(world, group);
    }

    Group& groupFor(const Member& member) const {
        constexpr int blockShift = 4;
        GroupKey key{unit.owner, kind, member.commandKey.commandId, ground.index, goal.cutOff};
        // A group made here is not entered in openGroups, so later units do not find and join it.
        if (goal.cell == noCell || member.alone || policy(kind).alone) return makeGroup(key);
        if (!policy(kind).follows) {
            // Goals are split into blocks of 16 cells: x = 15 falls in block 0 and x = 16 in block
            // 1, so they go to different groups.
            key.blockX = ground.cellOf(goal.cell).x >> blockShift;
            key.blockZ = ground.cellOf(goal.cell).z >> blockShift;
        }
        std::int32_t& open = nav.core.openGroups[key];
        if (Group* const group = nav.core.groups.find(open); group && mayJoin(*group)) return *group;
        Group& group = makeGroup(key);
        // Takes the place of a group that could not be joined. That one keeps its members, but
        // newcomers with this key now find the new group.
        open = group.id;
        return group;
    }

    // The group's field has to cover the unit, and lead it to its goal.
    bool mayJoin(const Group& group) const {
        const Field* const field = nav.routes.field(group.field);
        if (ground.labelAt(goal.cell) != groupComp(group, ground) || (field && !field->inside(cellOf(unit))))
            return false;
        // Followers need no matching seed, because the group's goal moves with their target.
        if (policy(kind).follows || std::ranges::binary_search(group.seeds, goal.cell)) return true;
        // A new seed would not be in a field that exists already, so it is accepted only before
        // there is one. The straight way to the group's goal must also be clear, which keeps goals
        // behind a wall apart.
        return !field && group.seeds.size() < maxSeeds &&
               sweep(ground, middleOf(ground, goal.cell), middleOf(ground, group.goalCell));
    }

    Group& makeGroup(const GroupKey& key) const {
        Group& group = newGroup(world);
        group.key = key;
        group.player = key.player;
        group.plane = key.plane;
        group.missionKind = kind;
        group.commandId = key.commandId;
        group.cutOff = key.cutOff;
        group.targetId = policy(kind).follows ? order.targetId : 0;
        group.softKey = softKeyOf(key.player, key.commandId);
        group.hasSoftKey = policy(kind).completes;
        group.goalCell = goal.cell;
        return group;
    }

    // Members are initialised in the order of declaration. The world and the unit have to stay
    // first, and kind before orderKey, because the initialisers below read them.
    World& world;
    const Unit& unit;
    Navigator& nav = *world.navigator;
    const Tick now = world.clock.tick;
    const Order& order = currentOf(unit);
    const MissionKind kind = kindOf(unit);
    const std::uint64_t orderKey = orderKeyOf(unit, kind);
    const Plane& ground = plane(world, planeFor(world, *unit.type));

    Memory memory;
    Goal goal;
    std::vector<CellIndex> seeds;
};

// Returns false when the unit has to wait for its plane or for the next tick's budget.
bool tryToRegister(World& world, const Unit& unit) {
    Navigator& nav = *world.navigator;
    // The plane is requested before the budget is looked at, so its build can begin even in a tick
    // that has no budget left. What remains of the budget may be less than the cost; the charge
    // then stops at zero.
    if (!requestPlane(world, planeFor(world, *unit.type)) || nav.core.registerBudget == 0) return false;
    withdraw(nav, unit.id);
    const RegistrationCharge charge(nav);
    Registration(world, unit).run();
    return true;
}

}  // namespace

// The size only grows here, to the highest number of refs seen on a point with this target cell.
void raiseAreaSize(const Navigator& nav, Group& group, const Member& member) {
    std::int32_t& size = group.areaSizes[member.targetCell];
    size = std::max(size, nav.core.points[member.point].refs);
}

void requestRegister(World& world, Unit& unit) {
    Navigator& nav = *world.navigator;
    Core& core = nav.core;
    const MissionKind kind = kindOf(unit);
    if (kind == MissionKind::None || tryToRegister(world, unit)) return;
    countPending(nav, unit.id, unit.owner, commandIdOf(currentOf(unit), kind));
    // Zero is skipped when the serial wraps around, because it is what resize writes for units
    // that have no entry.
    if (++core.queueSerial == 0) ++core.queueSerial;
    if (at(unit.id) >= core.pendingMarks.size()) core.pendingMarks.resize(at(unit.id) + 1);
    // The mark names the newest entry, which turns older ones of the same unit still in the queue
    // into stale ones that the drain drops.
    core.pendingMarks[at(unit.id)] = core.queueSerial;
    core.queue.push_back({core.queueSerial, unit.id});
}

bool registerNow(World& world, Unit& unit) {
    requestRegister(world, unit);
    return !world.navigator->core.isPending(unit.id);
}

// A unit whose plane is not ready keeps its place, and does not hold up those behind it.
void drainRegistrations(World& world) {
    constexpr std::ptrdiff_t mostEntries = 65536;
    Navigator& nav = *world.navigator;
    auto& queue = nav.core.queue;
    // Bounds the entries looked at in one call, since stale and waiting ones use up no budget.
    // Nothing in the loop may push to the queue, or these iterators would become invalid.
    const auto end = queue.begin() + std::min(std::ssize(queue), mostEntries);
    auto kept = queue.begin(), next = queue.begin();
    for (; next != end && nav.core.registerBudget > 0; ++next) {
        if (nav.core.pendingMarks[at(next->unit)] != next->serial) continue;
        const Unit* const unit = world.unit(next->unit);
        if (!unit || kindOf(*unit) == MissionKind::None) {
            withdraw(nav, next->unit);
        } else if (!tryToRegister(world, *unit)) {
            *kept++ = *next;
        }
    }
    // Entries that wait have been moved to the front in their order. If A waits, B registers, C is
    // stale and the budget ends before D, this erases two entries and leaves A and D.
    queue.erase(kept, next);
}

}  // namespace vh::sim::nav
