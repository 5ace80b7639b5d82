#pragma once

#include "sim/navigator/arrival/claimant.h"
#include "sim/navigator/rings/geometry.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <cstdint>

// What rings, formations and slot sets have in common.
namespace vh::sim::nav {

constexpr Footprint bodyOf(const Member& member) { return {member.footprintX, member.footprintZ}; }
inline Point& pointOf(World& world, const Member& member) {
    return world.navigator->core.points[member.point];
}
// Returns null while the group has no field.
inline const Field* fieldOf(const World& world, const Group& group) {
    return world.navigator->routes.field(group.field);
}

// Calls visit(unit, member) for those of the ids that have both.
template <class Ids, class Visit>
void forMembers(World& world, const Ids& ids, Visit&& visit) {
    for (const std::int32_t id : ids) {
        Member* const member = world.navigator->core.members.find(id);
        const Unit* const unit = member ? world.unit(id) : nullptr;
        if (unit && unit->type) visit(*unit, *member);
    }
}

// True for the members that make up a crowd on its way.
constexpr bool isUnderWay(const Member& member) {
    return member.state == MemberState::Moving || member.state == MemberState::Held;
}

// Makes the cell the goal of a member that holds no place, and claims it at the member's point.
void holdPlace(World& world, const Unit& unit, Member& member, std::int32_t slot, CellIndex cell);

// Gives each of two members of one size and one point the place of the other.
void exchangePlaces(World& world, Member& one, Member& other);

}  // namespace vh::sim::nav
