#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Whom a unit shoots at when nobody tells it.
namespace vh::sim {

class World;

namespace combat {

void tickFireSweep(World& world, int player);

std::int32_t retailSelectTarget(World& world, Unit& unit, int slot, bool weaponRange);  // 0: nobody
std::int32_t retailHostScan(World& world, Unit& unit);  // the same, 0 also while it is not free to look
bool sweepKeepsTarget(const World& world, const Unit& unit, int slot, const Unit& target);
std::int32_t interceptorScan(const World& world, const Unit& unit, int slot);  // index of a shot, or -1

bool canAttackTarget(const World& world, const Unit& unit, const Unit& target);  // with any weapon
bool canHitNow(const World& world, const Unit& unit, const Unit& target);

}  // namespace combat
}  // namespace vh::sim
