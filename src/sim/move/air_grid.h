#pragma once

#include "sim/core/cells.h"
#include "sim/world/unit.h"

#include <cstdint>

// Who flies, hovers or has landed where.
namespace vh::sim {

class World;

namespace air {

void stampAirOccupant(World& world, Unit& unit);   // after every change of place or state
void retireAirOccupant(World& world, Unit& unit);  // it is gone
void updateAirOccupancy(World& world);             // once a tick, before anything reads the cells

bool flightLandingFree(const World& world, const Unit& unit, Fixed x, Fixed z);
bool flyerLandingOccupied(const World& world, const Unit& unit, const CellRect& cells);

}  // namespace air
}  // namespace vh::sim
