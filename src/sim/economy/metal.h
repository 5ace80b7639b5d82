#pragma once

#include "sim/core/cells.h"

#include <cstdint>

namespace vh::sim {

class World;
struct Economy;

// A deposit gives its cells more metal than the bare ground has. The plane is made for a map of this size at
// the first one.
void stampFeatureMetal(Economy& economy, const CellRect& cells, std::int32_t metal, std::int32_t mapWidth,
                       std::int32_t mapHeight);

// Returns what an extractor finds on the cell, or 0 off the map.
std::uint8_t cellMetal(const World& world, Cell cell);

}  // namespace vh::sim
