#pragma once

namespace vh::sim {

class World;
struct Unit;

namespace missions {

// Carries out what a ground unit's current order says: asks for routes, gives up blocked ones, goes on to the
// next point of a patrol or to the next order.
void tickGroundMission(World& world, Unit& unit);

}  // namespace missions
}  // namespace vh::sim
