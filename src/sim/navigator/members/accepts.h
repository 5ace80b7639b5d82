#pragma once

#include "sim/world/navigator/basics.h"
#include "sim/world/world.h"

namespace vh::sim::nav {

// True when the order's mission is content with where the unit stands.
bool accepts(const World& world, const Unit& unit, const Order& order, MissionKind kind);

}  // namespace vh::sim::nav
