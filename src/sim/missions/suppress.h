#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Fire at points on the ground. A unit with several points fires one shot at each in turn.
namespace vh::sim {

class World;

namespace missions {

// True when the type can fire at a point on the ground.
bool suppressRule(const UnitType& type);
bool suppressAccepts(const World& world, std::int32_t id);
// `scriptWeapon`: the number by which the script knows the weapon.
constexpr int commandersGun = 2;  // fires once
bool suppress(World& world, std::int32_t id, float x, float z, bool append, int scriptWeapon);

// Plays one tick of fire at a point. Returns true while the unit stands still for it.
bool tickSuppress(World& world, Unit& unit);

bool canDgun(const World& world, const Unit& unit, std::int32_t targetId);
bool dgun(World& world, std::int32_t id, std::int32_t targetId, bool append, float x, float z);

}  // namespace missions
}  // namespace vh::sim
