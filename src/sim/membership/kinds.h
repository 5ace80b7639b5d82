#pragma once

#include "sim/types/unit_type.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <cstdint>

// Small questions about units, members and groups.
namespace vh::sim::nav {

// True for ground bodies of a size that the navigator can move.
bool suitsNavigator(const UnitType& type);
// True for the types that the navigator moves.
bool isNavigable(const UnitType& type);
// Returns what the unit's current order asks of the navigator.
MissionKind kindOf(const Unit& unit);
// Returns what tells the current order from the unit's next one. A follower keeps its key while it keeps its
// target.
std::uint64_t orderKeyOf(const Unit& unit, MissionKind kind);
// Returns the key of the unit's current order, or 0 when the unit has no orders.
std::uint64_t orderKeyOf(const Unit& unit);

// Returns the cell on which the unit's footprint begins. It may lie off the map.
inline Cell cellOf(const Unit& unit) {
    return {firstCell(unit.x, unit.type->footprintX), firstCell(unit.z, unit.type->footprintZ)};
}

// Makes `memberBox` the box of the members that are not trapped, or of all when all are.
void measureMembers(const World& world, Group& group);
// Returns the label of the component that holds the group's goal, or -1.
std::int32_t groupComp(const Group& group, const Plane& plane);
// Returns how many members of the member's point were given the same order as it.
std::int32_t partRefs(const Navigator& nav, const Member& member);
// True when the member follows a unit that stands still.
bool stillTarget(const World& world, const Member& member);
// True when the unit has made way for another under its current order.
bool heldPart(const Navigator& nav, const Unit& unit);
// True for members that give up by themselves when they stand for too long.
constexpr bool standKind(const Member& member) {
    return !member.cutOff && policy(member.missionKind).completes && !policy(member.missionKind).standChecks;
}
// True when cells beside the component of a trapped member have opened since it was trapped.
bool trappedReopened(const World& world, const Unit& unit, const Member& member);

}  // namespace vh::sim::nav
