#pragma once

#include "sim/world/navigator/navigator_state.h"

#include <cstdint>

namespace vh::sim {
class World;
}

// How a unit gives back what it holds of points, groups and passages.
namespace vh::sim::nav {

// Returns the cells that the member would cover on this cell.
constexpr CellRect footprintOn(const Member& member, CellIndex cell, std::int32_t mapWidth) {
    return {cell % mapWidth, cell / mapWidth, member.footprintX, member.footprintZ};
}

// Gives back the member's formation cell, slot or ring position. It then heads for its target cell.
void releaseSlot(World& world, Member& member);
// Each of these does nothing when the member holds no such thing.
void dropReservation(Navigator& nav, Member& member);
void dropStepClaim(Navigator& nav, Member& member);
void dropAdmission(Navigator& nav, Member& member);
// Drops the reservation, the step claim and the admission of a member that is no longer on its way anywhere.
void dropClaims(Navigator& nav, Member& member);

// Erases the unit's member, and with the last one its group and its point. Never call it during a step.
void leave(World& world, std::int32_t id);

// Notes that the member has come to rest on this cell.
void addAnchor(Navigator& nav, const Member& member, std::int32_t owner, CellIndex cell);
void dropAnchor(Navigator& nav, std::int32_t id);
// Erases the unit's anchor and all its agreements with other units.
void dropRecords(Navigator& nav, std::int32_t id);

// Counts the unit as waiting to register under this command, in place of any earlier one.
void countPending(Navigator& nav, std::int32_t id, std::int32_t player, std::uint32_t commandId);
// Takes back the unit's request to register, if it has one.
void withdraw(Navigator& nav, std::int32_t id);

// Returns the point of the key, which is made when there is none, with one more reference.
PointId holdPoint(Navigator& nav, const CommandKey& key);
// Gives up one reference to the point, and erases the point when that was the last.
void releasePoint(Navigator& nav, PointId id);
// Files the point of a follower, which is its own, under the place where its target is now.
void movePoint(Navigator& nav, Member& follower, Position to);

}  // namespace vh::sim::nav
