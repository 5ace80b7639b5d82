#pragma once

#include "sim/world/unit.h"

#include <cstdint>

namespace vh::sim {

class World;

namespace combat {

void destroy(World& world, std::int32_t id);  // starts the countdown, or stops it
bool tickSelfDestruct(World& world, Unit& unit);

void sweepDeath(World& world, Unit& unit, std::int32_t kind);  // -1: as its cause says
void ageDead(World& world, Unit& unit);                        // one tick of a dying unit
void killPassengers(World& world, Unit& carrier, std::int32_t kind);

}  // namespace combat
}  // namespace vh::sim
