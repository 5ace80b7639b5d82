#pragma once

#include "sim/world/tick_output.h"
#include "sim/world/unit.h"

#include <cstdint>

// Units that carry others. What is carried has no place of its own on the ground: it hangs where its carrier
// holds it, keeps no orders that would move it, and dies with its carrier.
namespace vh::sim {

class World;

namespace transports {

// True while a pick-up or a drop is what the transport is doing.
bool hasCargoOrder(const Unit& transport);
// Plays one tick of a pick-up or a drop. Returns true when that holds the transport's body.
bool tickTransport(World& world, Unit& transport);

// Moves a carried unit to where its carrier holds it.
void tickCarried(World& world, Unit& unit);

}  // namespace transports
}  // namespace vh::sim
