#pragma once

#include <cstddef>

namespace vh::sim {
class World;
}

// The units of a big battle do not fit into the processor's caches, and a turn would spend half of its time
// waiting for memory. So a unit's record is sent for a few turns ahead, and then what the record points to.
namespace vh::sim::unit_turn {

// Loads what the turns of the units after this place in the roster will read.
void prefetchTurnsAfter(const World& world, std::size_t position);

}  // namespace vh::sim::unit_turn
