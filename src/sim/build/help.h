#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Builders that help with what another has begun.
namespace vh::sim {

class World;

namespace build {

// The order by which a ground builder came to help; null when it builds for itself.
Order* groundHelpLeg(Unit& builder, std::int32_t targetId);
void tickGroundHelp(World& world, Unit& builder, Unit& target, Order& leg);

// The builder's work on the unit is over, and with it the order that it was done for.
void leaveWork(World& world, Unit& builder);

}  // namespace build
}  // namespace vh::sim
