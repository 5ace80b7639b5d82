#pragma once

// Flyers that share a formation with ground units keep their stations over those, and take up places before
// them when they have arrived.
namespace vh::sim {

class World;

namespace missions {

// Gives each escort its station and its speed for this tick. Call it before the turns of the units.
void planRirozoFlightStations(World& world);

}  // namespace missions
}  // namespace vh::sim
