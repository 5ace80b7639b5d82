#pragma once

#include "sim/core/fixed.h"

#include <cstdint>

// What the ground leaves of the speed of those who drive or walk on it.
namespace vh::sim {

class World;
struct Unit;

// The speed on a slope. Uphill is slow, and so is steep downhill.
Fixed retailGroundPitchCap(Fixed speed, std::int16_t pitch);
// The speed on the slope on which the unit stands, or in the water through which it wades.
Fixed speedOnGround(const World& world, const Unit& unit, std::int64_t onPlains);

// Ticks in which the unit crosses a cell where it is, at its best.
std::uint32_t ticksPerCell(const World& world, const Unit& unit);

}  // namespace vh::sim
