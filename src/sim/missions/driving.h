#pragma once

#include "sim/core/fixed.h"

namespace vh::sim {

class World;
struct Unit;

namespace missions {

// Drives a unit for one tick: along its route, towards the next point, or to a halt.
void tickNavigationMovement(World& world, Unit& unit, Fixed topSpeed);

}  // namespace missions
}  // namespace vh::sim
