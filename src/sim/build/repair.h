#pragma once

#include "sim/world/unit.h"

#include <cstdint>

namespace vh::sim {

class World;

namespace build {

void repair(World& world, std::int32_t builderId, std::int32_t targetId, bool append);
bool canRepairUnit(const World& world, const Unit& builder, const Unit& target);
bool airRepairLocked(const World& world, std::int32_t id);
void prepareRepairApproach(World& world, Unit& unit);
void tickRepair(World& world, Unit& unit);

}  // namespace build
}  // namespace vh::sim
