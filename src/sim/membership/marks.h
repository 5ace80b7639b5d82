#pragma once

#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <cstdint>

// What members leave on the map for each other.
namespace vh::sim::nav {

// Notes in which direction the unit is bound, for those who look for oncoming traffic. Call it whenever a
// member gets another cell or another goal.
void markPass(World& world, const Unit& unit, CellIndex goalCell);
void clearPassMarks(World& world);

// Has the next tick check the records of this unit.
inline void markWatch(Navigator& nav, std::int32_t id) { nav.steering.watchMarks.insert(id); }

}  // namespace vh::sim::nav
