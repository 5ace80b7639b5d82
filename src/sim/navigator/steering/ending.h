#pragma once

#include "sim/world/navigator/member.h"

#include <cstdint>

// The ways in which a member comes to stand, for a tick or for good. None of them erases the member.
namespace vh::sim {
class World;
struct Order;
struct Unit;
}  // namespace vh::sim

namespace vh::sim::nav {

struct Mover;

void stop(Unit& unit);
// Stops the unit for this tick. An attacker that has been held for a while tries to edge into reach instead.
void hold(World& world, Unit& unit, Member& member);
void hold(Mover& mover, Why why);
// Holds a member that has asked others to make way, and starts its patience anew.
void holdAfterAsking(Mover& mover);
// Holds a member whose step into `wanted` has failed; that may be noCell. One that has shown no life for long
// tries to untangle the knot that it is in, and at last gives up. It does so sooner when `allStale` says that
// nobody in its way will ever move.
void holdBlocked(Mover& mover, Why why, CellIndex wanted = noCell, bool allStale = false);
// Lets the unit roll out until its group has a field for it.
void waitForField(Mover& mover);

// Makes the member count as held from the next tick on, with none of its remedies used up.
constexpr void restartHold(Member& member, Tick now) {
    member.restCount = 0;
    member.heldSince = now + 1;
}

// True when the order's mission has been told that its leg is over, and has not yet acted on that.
bool hasArrived(const Order& order);

enum class Arrived : std::uint8_t {
    AtGoal,
    InCrowd,  // It has come as near as the others let it.
    AtOnce,   // The same, and it does not wait for anybody.
};
// Ends the leg of a member that has arrived, and anchors it when it has no further order. Followers hold
// instead, and so do slow members of a layout while faster ones still have to get past them.
void complete(World& world, Unit& unit, Member& member, Arrived how);
// Ends the leg of a member that will never arrive.
void standDown(World& world, Unit& unit, Member& member);
// Stops a member from which no way leads to its goal. Most kinds then wait for one to open.
void trapped(World& world, Unit& unit, Member& member);

}  // namespace vh::sim::nav
