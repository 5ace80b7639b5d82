#pragma once

#include "sim/world/navigator/basics.h"
#include "sim/world/world.h"

namespace vh::sim::nav {

// True when the order's mission is content with where the unit stands.
bool accepts(const World& world, const Unit& unit, const Order& order, MissionKind kind);

// What a mission is told when its leg is over.
constexpr std::uint32_t legOver = mission_event::arrived | mission_event::flightGoalReached;
// True when it has been told, and has not yet acted on that.
bool hasArrived(const Order& order);

}  // namespace vh::sim::nav
