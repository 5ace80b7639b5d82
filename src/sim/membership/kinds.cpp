/*
 * Answers questions about units, members and groups from their present state; apart from
 * measureMembers, which stores a box in the group, nothing is changed. An order is first sorted
 * into a mission kind, and kind and order together give the key by which a later order is told
 * from the present one. The other answers read the navigator's records and take the member's group
 * and point to exist.
 */
#include "sim/membership/kinds.h"

#include "sim/world/order_facts.h"
#include "sim/world/unit_facts.h"

#include <algorithm>

namespace vh::sim::nav {
namespace {

// The first match wins, so an order with a goal area parks even if it is also a patrol, and a
// patrol with an arrival radius stays a patrol.
MissionKind kindOfMission(const Order& order) {
    if (order.goalArea) return MissionKind::Park;
    if (order.rectGoal || order.ringGoal) return order.buildType ? MissionKind::Build : MissionKind::Work;
    if (order.patrol) return MissionKind::Patrol;
    if (order.fight) return MissionKind::Fight;
    if (order.arrivalRadius > 0 || order.suppressApproach || order.areaLeg) return MissionKind::Approach;
    return MissionKind::Move;
}

}  // namespace

bool suitsNavigator(const UnitType& type) {
    return !type.canFly && std::max(type.footprintX, type.footprintZ) <= largestFootprint;
}
bool isNavigable(const UnitType& type) {
    return suitsNavigator(type) && type.maxVelocity > Fixed() &&
           std::min(type.footprintX, type.footprintZ) >= 1;
}

MissionKind kindOf(const Unit& unit) {
    if (unit.orders.empty() || !unit.alive() || !unit.type || unit.carrierId != 0 || unit.underConstruction ||
        !isNavigable(*unit.type))
        return MissionKind::None;
    // Legs of the path service are walked off first.
    const Order& order = unit.orders.front();
    // A front order that is not a base order hides the mission as long as others wait behind it.
    if (!order.base && unit.orders.size() > 1) return MissionKind::None;

    if (order.load) return MissionKind::Load;
    if (order.groundDrop) return MissionKind::Unload;
    const bool isMission = navigationMissionOrder(unit) != nullptr;
    // Comes before the guard test, so an order with both is an exit.
    if (isMission && order.exitSet) return MissionKind::Exit;
    if (order.guard) return MissionKind::Guard;
    if (isMission) return kindOfMission(order);
    return isAttack(order) ? MissionKind::Attack : MissionKind::None;
}

std::uint64_t orderKeyOf(const Unit& unit, MissionKind kind) {
    constexpr std::uint64_t followerMark = 0xC000000000000000;  // No path serial gets this high.
    const Order& order = currentOf(unit);
    if (!policy(kind).follows) return order.pathSerial;
    // The kind sits above the 32 bits of the target: a kind of value 3 and target 7 give
    // 0xC003000000000007. A new order of the same kind for the same target therefore has the same
    // key.
    return followerMark | static_cast<std::uint64_t>(kind) << 48 | static_cast<std::uint32_t>(order.targetId);
}

std::uint64_t orderKeyOf(const Unit& unit) {
    return unit.orders.empty() ? 0 : orderKeyOf(unit, kindOf(unit));
}

void measureMembers(const World& world, Group& group) {
    Box free, trapped;
    // Only the first cell of each footprint goes into the box, and ids without a unit are passed
    // over.
    for (const std::int32_t id : group.members)
        if (const Unit* const unit = world.unit(id))
            (world.navigator->core.members[id].state == MemberState::Trapped ? trapped : free)
                .include(cellOf(*unit));
    group.memberBox = free.empty() ? trapped : free;
}

std::int32_t groupComp(const Group& group, const Plane& plane) {
    std::int32_t label = plane.labelAt(group.goalCell);
    // The seeds are asked in order, and only while the goal cell itself has no label.
    for (std::size_t seed = 0; label == noLabel && seed < group.seeds.size(); ++seed)
        label = plane.labelAt(group.seeds[seed]);
    return label;
}

std::int32_t partRefs(const Navigator& nav, const Member& member) {
    const Point& point = nav.core.points[member.point];
    // With fewer than two parts, all who hold the point share the order, so its reference count is
    // the answer.
    return point.partCounts.size() < 2 ? point.refs : point.partCounts.at(member.partKey);
}

bool stillTarget(const World& world, const Member& member) {
    if (!policy(member.missionKind).follows) return false;
    const Unit* const target = world.unit(world.navigator->core.groups[member.groupId].targetId);
    // A target that is dead or gone does not count as standing still.
    return target && target->alive() && target->speed <= Fixed();
}

bool heldPart(const Navigator& nav, const Unit& unit) {
    const auto part = nav.steering.parts.find(unit.id);
    return part != nav.steering.parts.end() && part->second.orderKey == orderKeyOf(unit);
}

bool trappedReopened(const World& world, const Unit& unit, const Member& member) {
    const Navigator& nav = *world.navigator;
    const std::size_t index = at(nav.core.groups[member.groupId].plane);
    const Plane& ground = nav.ground.planes[index];
    const std::int32_t label = ground.labelAt(cellOf(unit));
    // The unit's cell belongs to no component now, so there is none left to be trapped in.
    if (label == noLabel) return true;
    if (index >= nav.routes.improveLogs.size()) return false;

    const ImproveLog& log = nav.routes.improveLogs[index];
    // Cells just outside the box matter too: a footprint of 2 by 3 looks 4 cells beyond it.
    const Box around = ground.component(label).box.grown(std::max(member.footprintX, member.footprintZ) + 1);
    // For a unit trapped at 5 and a log that has dropped entries up to 8, versions 6 to 8 can no
    // longer be looked up, so the answer is yes.
    return member.trappedEpoch < log.droppedVersion ||
           std::ranges::any_of(log.entries, [&](const ImproveLog::Entry& entry) {
               return entry.version > member.trappedEpoch && entry.cells.meets(around);
           });
}

}  // namespace vh::sim::nav
