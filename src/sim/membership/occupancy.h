#pragma once

#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <cstdint>

namespace vh::sim::nav {

// Returns the id of the body on a cell of the map, or 0. That is the unit or structure which holds the cell,
// else a flyer that is coming down on it, else a unit that is being built there.
inline std::int32_t occAt(const World& world, CellIndex cell) {
    if (const std::int32_t holder = world.movement.groundCells[at(cell)]) return holder;
    const Layers& layers = world.navigator->soft.layers;
    const std::int32_t flyer = layers.groundedCells[cell];
    return flyer != 0 ? flyer : layers.siteCells[cell];
}

}  // namespace vh::sim::nav
