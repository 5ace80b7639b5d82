#pragma once

#include "sim/core/cells.h"

#include <optional>

namespace vh::sim {

class World;
struct RetailParkState;
struct Unit;

namespace missions {

// Returns the first cell of a place near the factory where a new unit can wait: beside the lane through which
// the others come out, and a body's width away from everybody who stands or is about to park.
std::optional<Cell> rirozoParkSpot(const World& world, const Unit& unit, const RetailParkState& park,
                                   const Unit& factory);

}  // namespace missions
}  // namespace vh::sim
