#pragma once

#include "sim/core/fixed.h"

// Squads that move as formations under the group navigator: they keep one pace on the way, and each unit
// keeps its place when they have arrived.
namespace vh::sim {

class World;
struct Unit;

namespace missions {

// Notes the places of those who have arrived, and the pace of those who are on their way. Call it once a
// tick, before the turns of the units.
void updateRirozoFormations(World& world);
// Returns the speed that the unit may not exceed in this tick: that of the slowest whom it travels with.
Fixed formationPace(const World& world, const Unit& unit);
// Sends an idle unit back to its place when it has strayed far from it. Returns true when it has done so.
bool rirozoStandbyCheck(World& world, Unit& unit);

}  // namespace missions
}  // namespace vh::sim
