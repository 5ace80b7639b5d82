#pragma once

#include "sim/world/unit.h"

// Builders that work from the air. The others use the same orders; only the way there and the place over the
// work differ.
namespace vh::sim {

class World;

namespace build {

// The order now ends anywhere within build distance of the point.
void flyToWork(World& world, Unit& builder, Order& order, Fixed x, Fixed z);

void tickFlyingRepair(World& world, Unit& builder, Unit& target);

}  // namespace build
}  // namespace vh::sim
