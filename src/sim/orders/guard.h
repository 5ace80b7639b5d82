#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Units that stay with another: they defend it, help it build and repair it.
namespace vh::sim {

class World;

namespace orders {

void guard(World& world, std::int32_t id, std::int32_t wardId, bool append);

void tickGuardHelp(World& world, Unit& unit);
void tickGuardNoMove(World& world, Unit& unit);
bool seekLostWard(World& world, Unit& unit);
void tickSeekGuard(World& world, Unit& unit);

Order* guardStandAside(World& world, Unit& unit);
void guardInsertJob(World& world, Unit& unit, std::int32_t helpTarget, std::int32_t repairTarget);

RetailRingGoal guardRing(const Unit& guard, const Unit& ward);
bool guardInDoorLane(const World& world, const Unit& guard, const Unit& ward, std::int32_t x, std::int32_t z);
void guardDoorPoint(const World& world, const Unit& guard, const Unit& ward, Fixed& x, Fixed& z);
bool doorGuard(const World& world, const Unit& unit);

}  // namespace orders
}  // namespace vh::sim
