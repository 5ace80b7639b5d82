#pragma once

#include "sim/world/unit.h"

#include <cstdint>

namespace vh::sim {

class World;

namespace combat {

// Starts the countdown to self-destruction, or cancels a running one.
void toggleSelfDestruct(World& world, std::int32_t id);
void tickSelfDestruct(World& world, Unit& unit);

// The unit is dead from here on. Its script may still play how it dies; then it explodes and leaves a wreck.
void sweepDeath(World& world, Unit& unit);
// Plays one tick of a dead unit: its death script, then the decay of its wreck.
void ageDead(World& world, Unit& unit);

// Deals fatal damage to all units aboard the carrier and releases them. Each dies in its own turn.
void killPassengers(World& world, Unit& carrier);

}  // namespace combat
}  // namespace vh::sim
