#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// The order to guard, and where guards stand.
namespace vh::sim {

class World;

namespace orders {

// Where ground units stand about their ward: in a ring, but not in front of a factory's door.
RetailRingGoal guardRing(const Unit& guard, const Unit& ward);
// True when a guard at this point, in map units, would stand before its ward's door.
bool guardInDoorLane(const Unit& guard, const Unit& ward, std::int32_t x, std::int32_t z);
void guardDoorPoint(const Unit& guard, const Unit& ward, Fixed& x, Fixed& z);
// True when a guard is idle enough to be sent out of a factory's door.
bool doorGuard(const World& world, const Unit& unit);

bool canGuard(const Unit& unit, const Unit* ward);
void guard(World& world, std::int32_t id, std::int32_t wardId, bool append);
// A job comes before the order that a unit works on. That order begins anew afterwards.
Order& guardStandAside(Unit& unit);

}  // namespace orders
}  // namespace vh::sim
