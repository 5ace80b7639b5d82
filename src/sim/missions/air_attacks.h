#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Flyers at war: attack runs, bombing, dogfights, and the search for a target that was lost. Each of these
// flies the unit's body for the tick.
namespace vh::sim {

class World;

namespace missions {

// Plays one tick of a front order that strikes a point on the ground.
void tickAirPoint(World& world, Unit& unit);
void tickVhAirAttack(World& world, Unit& unit, const Unit* target, bool hover);
// Plays one tick of a bombing run. Without a target it goes for the order's point.
void tickAirStrike(World& world, Unit& unit, const Unit* target);
void tickAirToAir(World& world, Unit& unit, const Unit& target);

// The search takes the place of the attack on its target; false when the unit has something else to do.
bool seekLostTarget(World& world, Unit& unit, const Unit* lostTarget, bool keepScanning);
void tickSeekAttack(World& world, Unit& unit, bool keepScanning);

}  // namespace missions
}  // namespace vh::sim
