#pragma once

#include "sim/world/navigator/routes.h"

#include <cstdint>
#include <memory>
#include <span>

namespace vh::sim {
class World;
}

// Tiles depend on nothing but their keys, so the workers can build many at once before the fields ask for
// them one by one. A tile is charged and admitted when it is asked for, wherever it was built; the match
// therefore goes the same way with any number of workers.
namespace vh::sim::nav {

// Builds the tiles that these fields will attach next, about as many as the budget will pay for. It does
// nothing without workers.
void tilePrefetch(World& world, std::span<const FieldId> fields, std::uint64_t budget);

// Returns the prefetched tile that has the same key, or null.
std::shared_ptr<const Tile> stagedTile(const Routes& routes, const Tile& keyed);

// Forgets the tiles that were prefetched two ticks ago or earlier.
void dropStaged(Routes& routes, Tick now);

}  // namespace vh::sim::nav
