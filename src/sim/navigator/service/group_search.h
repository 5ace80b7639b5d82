#pragma once

#include "sim/navigator/grid/region_search.h"
#include "sim/world/navigator/navigator_state.h"

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

namespace vh::sim {
class World;
}

namespace vh::sim::nav {

// A living member as routes and openings see it.
struct Traveller {
    std::int32_t unit = 0;
    Cell cell;
    std::uint64_t area = 0;  // What it takes up in a queue: its footprint and a cell's gap on each axis.
};
std::vector<Traveller> travellersOf(const World& world, const Group& group);

// Returns what taking a via costs. An empty function stands for no tolls at all.
using Toll = std::function<std::uint64_t(Via via)>;

// Searches the sectors from the starts to the travellers, round units that stand still. The group's plane
// must be ready.
hier::Tree searchRoutes(World& world, const Group& group, std::span<const CellIndex> starts,
                        std::span<const Traveller> travellers, const Toll& toll, std::uint64_t& work);

}  // namespace vh::sim::nav
