#pragma once

#include "sim/navigator/grid/region_search.h"
#include "sim/world/navigator/field.h"
#include "sim/world/navigator/tile.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace vh::sim {
class World;
}

// Keys and builds the tiles of chain fields. The sectors on both sides of a node's portal must be those for
// which the node was made.
namespace vh::sim::nav {

// Returns the way by which the field enters the node's region.
inline hier::Crossing entranceOf(const ChainNode& node) { return {node.portal, !node.fromB}; }

// Returns what the field holds on the cells before the node's portal.
std::vector<std::uint32_t> entryValues(const Field& field, const Plane& plane, const ChainNode& node);

enum class Boundary : std::uint8_t {
    Exact,  // The field's own values, which hardly any other field will have.
    Wave,   // A straight wave from the portal before, which is the same for all fields that take this route.
};

// Returns a tile that has its key and its hash. Looking for units and zones in its sector adds to `work`.
Tile keyTile(World& world, const Field& field, std::size_t node, Boundary boundary, std::uint64_t& work);

// Computes the potentials of a keyed tile. It only reads the plane, so it may run on a worker.
void buildTile(Tile& tile, const Plane& plane);

}  // namespace vh::sim::nav
