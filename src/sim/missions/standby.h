#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// What a unit does that has nothing to do, and how a formation walks into an attack.
namespace vh::sim {

class World;

namespace missions {

// Lets an idle unit wait, and attack whom it sees.
void tickStandby(World& world, Unit& unit);
// Lets an idle flyer look for ground to land on.
void tickIdleLanding(World& world, Unit& unit);

// Returns the id of the attacker to strike back at, or 0.
std::int32_t retailMoveFallback(const World& world, const Unit& unit);

}  // namespace missions
}  // namespace vh::sim
