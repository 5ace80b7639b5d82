#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Builders mend the units of their player and of his allies.
namespace vh::sim {

class World;

namespace build {

void repair(World& world, std::int32_t builderId, std::int32_t targetId, bool append);
bool canRepairUnit(const World& world, const Unit& builder, const Unit& target);

// Starts the way to the target when an order to repair has become the current one.
void prepareRepairApproach(World& world, Unit& unit);
// Does one tick of work for a unit that has a repair target.
void tickRepair(World& world, Unit& unit);
// Stops the repair, and ends the order that it was done for.
void endRepair(World& world, Unit& builder);

// True when the unit lies too deep to be repaired from the air.
bool isUnderWater(const World& world, const Unit& unit);

}  // namespace build
}  // namespace vh::sim
