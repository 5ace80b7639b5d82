#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Fire at points on the ground.
namespace vh::sim {

class World;

namespace orders {

bool suppressRule(const UnitType& type);
bool suppressAccepts(const World& world, std::int32_t id);
bool suppress(World& world, std::int32_t id, float x, float z, bool append, int scriptWeapon);

// False when the order is none of these; `engaged` when it holds the unit's body.
bool tickSuppress(World& world, Unit& unit, bool& engaged);

}  // namespace orders
}  // namespace vh::sim
