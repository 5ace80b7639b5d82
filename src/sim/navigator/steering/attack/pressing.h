#pragma once

#include "sim/world/navigator/member.h"

// An attacker that is stuck behind its own crowd edges to a point close by from which it can fire.
namespace vh::sim {
class World;
struct Unit;
}  // namespace vh::sim

namespace vh::sim::nav {

constexpr bool isPressing(const Member& member) { return member.pressX != noPress; }

// Starts a press, or a short walk to a clear line of fire. Returns false when there is no use in either.
bool pressIn(World& world, Unit& unit, Member& member);
void pressEnd(Member& member);
// True when something stands between the unit and its group's target that would stop its shots.
bool pressHidden(const World& world, const Unit& unit, const Member& member);
// True when the cell is taken, but only by members that are moving on.
bool pressWaits(const World& world, const Unit& unit, Cell cell);

}  // namespace vh::sim::nav
