#pragma once

#include "sim/core/fixed.h"

// Who flies over which cells, and where a flyer can land.
namespace vh::sim {

class World;
struct Unit;

namespace air_grid {

void stampAirOccupant(World& world, Unit& unit);   // after every change of place or state
void retireAirOccupant(World& world, Unit& unit);  // it is gone
void updateAirOccupancy(World& world);             // once a tick, before anything reads the cells

// Whether the flyer could land here now. Ground that its player has never seen counts as free.
bool flightLandingFree(const World& world, const Unit& unit, Fixed x, Fixed z);

}  // namespace air_grid
}  // namespace vh::sim
