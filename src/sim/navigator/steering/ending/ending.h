#pragma once

#include "sim/world/navigator/member.h"

#include <cstdint>

// The end of a member's leg. None of these erases the member.
namespace vh::sim {
class World;
struct Unit;
}  // namespace vh::sim

namespace vh::sim::nav {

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
