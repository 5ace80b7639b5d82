#pragma once

#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <cstdint>

// Members whose goal is a unit.
namespace vh::sim::nav {

// Brings the goal of a follower up to date. Returns false when the unit has to register again.
bool reseed(World& world, Unit& unit, Member& member, const Order& order);
// Moves the goal of a group, and its ring by (dx, dz) cells.
void reseedGroup(World& world, Group& group, CellIndex goal, std::int32_t dx, std::int32_t dz);

}  // namespace vh::sim::nav
