#include "sim/navigator/service/split_group.h"

#include "sim/membership/field_store.h"
#include "sim/membership/leaving.h"
#include "sim/membership/listing.h"
#include "sim/membership/new_group.h"

#include <algorithm>
#include <vector>

namespace vh::sim::nav {
namespace {

Group& childOf(World& world, const Group& parent) {
    Group& child = newGroup(world);
    child.player = parent.player;
    child.plane = parent.plane;
    child.missionKind = parent.missionKind;
    child.cutOff = parent.cutOff;
    child.hasSoftKey = parent.hasSoftKey;
    child.softKey = parent.softKey;
    child.commandId = parent.commandId;
    child.targetId = parent.targetId;
    child.key = parent.key;
    child.seedEpoch = parent.seedEpoch;
    child.goalCell = parent.goalCell;
    child.seeds = parent.seeds;
    child.seedRect = parent.seedRect;
    child.areaSizes = parent.areaSizes;
    child.avoidZones = parent.avoidZones;
    child.aware = parent.aware;
    return child;
}

// Formation cells belong to the point, and so stay with the member.
bool holdsPlaceOf(const Group& group, const Member& member) {
    if (group.ring.has(member.slot)) return true;
    const auto set = group.slots.find(member.targetCell);
    return set != group.slots.end() && at(member.slot) < set->second.cells.size() &&
           set->second.cells[at(member.slot)] == member.goalCell;
}

void moveMember(World& world, Member& member, Group& parent, Group& child) {
    if (holdsPlaceOf(parent, member)) releaseSlot(world, member);
    dropStepClaim(*world.navigator, member);
    member.groupId = child.id;
    child.members.push_back(member.unit);
    if (std::erase(parent.ringMembers, member.unit) > 0) child.ringMembers.push_back(member.unit);
    if (const auto count = parent.targetCounts.find(member.targetCell); count != parent.targetCounts.end()) {
        ++child.targetCounts[member.targetCell];
        if (--count->second == 0) parent.targetCounts.erase(count);
    }
}

}  // namespace

void splitGroup(World& world, const Split& split) {
    Navigator& nav = *world.navigator;
    Group& parent = nav.core.groups[split.group];
    if (split.units.empty() || split.units.size() == parent.members.size()) return;

    Group& child = childOf(world, parent);
    for (const std::int32_t id : split.units) moveMember(world, nav.core.members[id], parent, child);
    std::erase_if(parent.members,
                  [&](std::int32_t id) { return std::ranges::binary_search(split.units, id); });
    child.viaLoads = {split.load};
    holdField(nav.routes, child.field, parent.field);
    child.refreshWanted = child.reseeded = child.replanMark = true;
    listGroup(world, child);
    ++nav.stats.splits;
}

}  // namespace vh::sim::nav
