#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Units that stay with another of their player, the ward: they defend it, help it build, and repair it.
namespace vh::sim {

class World;

namespace orders {

void guard(World& world, std::int32_t id, std::int32_t wardId, bool append);

void tickGuardHelp(World& world, Unit& unit);
void tickGuardNoMove(World& world, Unit& unit);  // armed structures that watch their surroundings

// What a builder can do for its ward; both 0 = nothing.
struct GuardJob {
    std::int32_t helpTarget = 0;  // a unit that is being built
    std::int32_t repairTarget = 0;
    explicit operator bool() const { return helpTarget != 0 || repairTarget != 0; }
};
GuardJob guardHelpPick(const World& world, const Unit& guard, const Unit& ward);
bool guardDefend(World& world, Unit& guard, const Unit& ward);  // true: it attacks whoever hit the ward

// A job comes before the order that a unit works on. That order begins anew afterwards.
Order& guardStandAside(Unit& unit);
void guardInsertJob(World& world, Unit& unit, const GuardJob& job);

// Flyers circle their ward. One that has lost it looks for another.
void tickFlyingGuard(World& world, Unit& unit);
bool seekLostWard(World& world, Unit& unit);
void tickSeekGuard(World& world, Unit& unit);

// Where ground units stand about their ward: in a ring, but not in front of a factory's door.
RetailRingGoal guardRing(const Unit& guard, const Unit& ward);
bool guardInDoorLane(const Unit& guard, const Unit& ward, std::int32_t x, std::int32_t z);  // map units
void guardDoorPoint(const Unit& guard, const Unit& ward, Fixed& x, Fixed& z);
bool doorGuard(const World& world, const Unit& unit);  // idle enough to be sent out of a factory's door

}  // namespace orders
}  // namespace vh::sim
