#pragma once

namespace vh::sim {

class World;
struct Unit;

namespace missions {

// A flyer's moves and patrols: it takes off, flies there, and fights on the way as far as its leash lets it.
void tickFlightPatrol(World& world, Unit& unit);

}  // namespace missions
}  // namespace vh::sim
