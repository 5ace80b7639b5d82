#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// A unit gives up all its work. What grows in its yard dies of it.
namespace vh::sim {

class World;

namespace combat {

void stop(World& world, std::int32_t id);

// Destroys the unfinished unit in the factory. Without `atOnce` its body stays until its own turn.
void killProductionOutput(World& world, Unit& factory, bool atOnce);

}  // namespace combat
}  // namespace vh::sim
