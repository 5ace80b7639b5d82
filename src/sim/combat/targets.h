#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Whom a unit shoots at when nobody tells it.
namespace vh::sim {

class World;

namespace combat {

// Some of a player's units look for targets each tick, so that every one has looked after a second.
void listOwnedUnits(World& world);
void tickFireSweep(World& world, int player);

std::int32_t retailSelectTarget(World& world, const Unit& unit, int slot, bool weaponRange);  // 0: nobody
std::int32_t retailHostScan(World& world, const Unit& unit);  // the same, 0 also while it is not free to look
std::int32_t interceptorScan(const World& world, const Unit& unit, int slot);  // index of a shot, or -1

bool canAttackTarget(const World& world, const Unit& unit, const Unit& target);  // with any weapon, some day
bool canHitNow(const World& world, const Unit& unit, const Unit& target);

bool isBadTarget(const UnitType& shooter, int slot, const UnitType& target);  // for want of a better one
int dgunSlot(const UnitType& type);  // of the commander's gun; -1: it has none

// The factory that is making this unit, which covers it.
const Unit* factoryAround(const World& world, const Unit& unit);

}  // namespace combat
}  // namespace vh::sim
