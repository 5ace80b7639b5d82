#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// What a unit does that has nothing to do, and how a formation walks into an attack.
namespace vh::sim {

class World;

namespace missions {

void tickStandby(World& world, Unit& unit);      // it waits, and attacks whom it sees
void tickIdleLanding(World& world, Unit& unit);  // a flyer looks for ground to land on

std::int32_t retailMoveFallback(const World& world, const Unit& unit);  // whom to strike back at, or 0
bool tickAttackWalk(World& world, Unit& unit);                          // false: it has no such attack

}  // namespace missions
}  // namespace vh::sim
