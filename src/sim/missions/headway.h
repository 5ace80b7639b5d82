#pragma once

#include "sim/core/fixed.h"

// Tells ground units that get on from those that stand, or only mill about.
namespace vh::sim {

class World;
struct Unit;

namespace missions {

// Brings `rirozoStill` and `headwayLoop` up to date at the end of a ground unit's turn. `pace` is the speed
// to which the turn was limited.
void updateRirozoStill(World& world, Unit& unit, Fixed pace);

}  // namespace missions
}  // namespace vh::sim
