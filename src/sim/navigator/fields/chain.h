#pragma once

#include "sim/world/navigator/navigator_state.h"

#include <cstddef>
#include <cstdint>
#include <span>

namespace vh::sim {
class World;
}

// A chain field is put together from cached tiles, one for each region on its route.
namespace vh::sim::nav {

// True when neither sector at the node's portal has changed since the node was made.
bool isCurrent(const hier::Hierarchy& hierarchy, const ChainNode& node);

// Moves a node that is not current to the portal that overlaps its old one most. Returns false when there is
// none, or when that does not lead to the node's predecessor.
bool renewNode(Plane& plane, std::span<ChainNode> chain, std::size_t node, std::uint64_t& work);

// Lays the node's tile into the field. That fails when its portal has gone, or when the field has no values
// before it.
bool attachNode(World& world, Field& field, std::size_t node, std::uint64_t& work);

// Attaches the nodes that members have asked for, oldest first. Returns what is left of the budget.
std::uint64_t serveRepairs(World& world, std::uint64_t budget);

}  // namespace vh::sim::nav
