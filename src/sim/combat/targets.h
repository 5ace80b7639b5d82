#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Whom a unit shoots at when nobody tells it.
namespace vh::sim {

class World;
struct Weapon;

namespace combat {

// Some of a player's units look for targets each tick, so that every one has looked after a second.
void listOwnedUnits(World& world);
void tickFireSweep(World& world, int player);

// Returns the id of the best target for a slot, or 0 when there is none.
std::int32_t retailSelectTarget(World& world, const Unit& unit, int slot, bool weaponRange);
// Returns the id of a target to go for, or 0 when there is none or the unit is not free to look.
std::int32_t retailHostScan(World& world, const Unit& unit);
// Returns the index of the shot that the slot should intercept, or -1.
std::int32_t interceptorScan(const World& world, const Unit& unit, int slot);

// True when the weapon does harm to the target where that is now: in the air, on the ground or in the water.
bool canHit(const World& world, const Weapon& weapon, const Unit& target);
// True when one of the unit's weapons could hurt the target, wherever the two stand now.
bool canAttackTarget(const World& world, const Unit& unit, const Unit& target);
bool canHitNow(const World& world, const Unit& unit, const Unit& target);
// True when the unit cannot see the target for its cloak.
bool isCloakedFrom(const World& world, const Unit& unit, const Unit& target);

// True when the slot takes such a target only for want of a better one.
bool isBadTarget(const UnitType& shooter, int slot, const UnitType& target);
// Returns the slot of the commander's gun, or -1 when the type has none.
int dgunSlot(const UnitType& type);

// The factory that is making this unit, which covers it.
const Unit* factoryAround(const World& world, const Unit& unit);

}  // namespace combat
}  // namespace vh::sim
