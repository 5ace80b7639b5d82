#pragma once

#include "sim/core/cells.h"
#include "sim/world/unit.h"

#include <cstdint>

// The way of a unit to the edge of what it is to work on.
namespace vh::sim {

class World;

namespace build {

// The order ends anywhere on the border of the cells, and is looked for from the middle of the far side.
void aimAtBorder(Order& order, const UnitType& walker, const CellRect& work);

// Asks for the way to the order's goal. Its mission hears how that goes.
void startApproach(World& world, Unit& unit, Order& order);

// Something of this type that stands, or could stand, at a point.
struct Placed {
    const UnitType& type;
    Fixed x, z;
};
inline Placed placed(const Unit& unit) { return {*unit.type, unit.x, unit.z}; }

// Both count as round, so that it does not matter from which side a builder comes.
bool withinBuildDistance(const Placed& builder, const Placed& work);

}  // namespace build
}  // namespace vh::sim
