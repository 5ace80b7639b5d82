#pragma once

#include "sim/core/cells.h"

#include <span>

namespace vh::sim {

class World;
struct UnitType;

// Closes cells to everything that drives or swims, or frees them, and tells all that follows from it. Several
// rectangles count as one change each, but the work is done once.
void blockCells(World& world, std::span<const CellRect> rects, bool block);
void blockCells(World& world, const CellRect& cells, bool block);

// Closes or frees the cells that a building of this type covers at a point, given in map units.
void blockFoot(World& world, const UnitType& type, float x, float z, bool block);

}  // namespace vh::sim
