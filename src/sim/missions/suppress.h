#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Fire at points on the ground. A unit with several points fires one shot at each in turn.
namespace vh::sim {

class World;

namespace missions {

bool suppressRule(const UnitType& type);  // whether it can do such a thing
bool suppressAccepts(const World& world, std::int32_t id);
// `scriptWeapon`: the number by which the script knows the weapon.
constexpr int commandersGun = 2;  // fires once
bool suppress(World& world, std::int32_t id, float x, float z, bool append, int scriptWeapon);

bool tickSuppress(World& world, Unit& unit);  // true: the unit stands and fires

bool dgun(World& world, std::int32_t id, std::int32_t targetId, bool append, float x, float z);

}  // namespace missions
}  // namespace vh::sim
