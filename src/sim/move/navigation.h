#pragma once

#include "sim/core/fixed.h"

namespace vh::sim {

class World;
struct Unit;

namespace ground {

// One tick of a unit's way: along its route, towards the next point, or to a halt.
void tickNavigationMovement(World& world, Unit& unit, Fixed topSpeed);

}  // namespace ground
}  // namespace vh::sim
