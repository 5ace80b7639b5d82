#pragma once

#include "sim/world/navigator/ground.h"

#include <cstdint>

namespace vh::sim {
class World;
}

// Which single cells of a plane can be stood on.
namespace vh::sim::nav {

// Adds a structure to `structuresOver`, or takes it out again with a weight of -1.
void countStructure(World& world, const StructureStamp& structure, std::int32_t weight);

// Computes `open` for a rectangle, which may reach off the map, and returns the number of cells.
std::uint64_t computeCells(const World& world, Plane& plane, const CellRect& cells);

// Computes `open` for the rows from `first` up to `end`, on the workers when they are many.
void computeRows(World& world, Plane& plane, std::int32_t first, std::int32_t end);

}  // namespace vh::sim::nav
