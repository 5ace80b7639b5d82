#pragma once

#include "sim/world/navigator/field.h"

#include <cstdint>

namespace vh::sim {
class World;
}

namespace vh::sim::nav {

// Gives the seeds of a new field the value 0 and queues them, once it has its grid and its reference cell.
void plantSeeds(World& world, Field& field);

// Grows a field that is not complete, and returns the work done: 8 for each cell, and what the tiles of a
// chain cost. It stops at the first cell or tile with which the work reaches the budget.
std::uint64_t advance(World& world, Field& field, std::uint64_t budget);

}  // namespace vh::sim::nav
