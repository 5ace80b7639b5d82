#pragma once

#include "sim/core/fixed.h"

#include <cstdint>

namespace vh::sim {

class World;
struct Unit;

// How high the body of a unit that does not fly lies where it is: on the ground, on the water, or on the
// waves of this phase (a tick). What rests on the four corners of its model also leans, and tells how when
// asked.
Fixed surfaceHeight(const World& world, const Unit& unit, std::uint32_t phase, std::int16_t* pitch = nullptr,
                    std::int16_t* roll = nullptr);

// Sends for the memory that `settleOnSurface` will read for this unit. It changes no result.
void prefetchSurface(const World& world, const Unit& unit);

// Sets the unit's height, pitch and roll from the surface at its position.
void settleOnSurface(const World& world, Unit& unit);

}  // namespace vh::sim
