#pragma once

#include "sim/core/fixed.h"

// Who flies over which cells, and where a flyer can land.
namespace vh::sim {

class World;
struct Unit;

namespace air_grid {

// Renews the cells of the air that a flyer holds. Call it after every change of place or state.
void stampAirOccupant(World& world, Unit& unit);
// Frees the cells of a flyer that is gone.
void retireAirOccupant(World& world, Unit& unit);
// Brings the cells of the air up to date, once a tick and before anything reads them.
void updateAirOccupancy(World& world);

// Whether the flyer could land here now. Ground that its player has never seen counts as free.
bool flightLandingFree(const World& world, const Unit& unit, Fixed x, Fixed z);

}  // namespace air_grid
}  // namespace vh::sim
