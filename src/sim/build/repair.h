#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Builders mend the units of their player and of his allies.
namespace vh::sim {

class World;

namespace build {

void repair(World& world, std::int32_t builderId, std::int32_t targetId, bool append);
bool canRepairUnit(const World& world, const Unit& builder, const Unit& target);

void prepareRepairApproach(World& world, Unit& unit);  // when an order to repair becomes the current one
void tickRepair(World& world, Unit& unit);             // while the unit has a repairTarget
void endRepair(World& world, Unit& builder);           // and the order that it was done for

bool isUnderWater(const World& world, const Unit& unit);  // out of reach from the air

}  // namespace build
}  // namespace vh::sim
