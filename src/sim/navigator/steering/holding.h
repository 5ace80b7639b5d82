#pragma once

#include "sim/world/navigator/member.h"

// The ways in which a member comes to stand for a tick.
namespace vh::sim {
class World;
struct Unit;
}  // namespace vh::sim

namespace vh::sim::nav {

struct Mover;

// Stops the unit for this tick. An attacker that has been held for a while tries to edge into reach instead.
void hold(World& world, Unit& unit, Member& member);
void hold(Mover& mover, Why why);
// Holds a member that has asked others to make way, and starts its patience anew.
void holdAfterAsking(Mover& mover);
// Lets the unit roll out until its group has a field for it.
void waitForField(Mover& mover);

}  // namespace vh::sim::nav
