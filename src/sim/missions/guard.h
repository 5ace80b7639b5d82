#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Units that stay with another of their player, the ward: they defend it, help it build, and repair it.
namespace vh::sim {

class World;

namespace missions {

void tickGuardHelp(World& world, Unit& unit);

// The work that a builder can do for the unit that it guards. Both ids are 0 when there is none.
struct GuardJob {
    std::int32_t helpTarget = 0;  // a unit that is being built
    std::int32_t repairTarget = 0;
    explicit operator bool() const { return helpTarget != 0 || repairTarget != 0; }
};
GuardJob guardHelpPick(const World& world, const Unit& guard, const Unit& ward);
// Returns true when the guard has set out to attack whoever hit its ward.
bool guardDefend(World& world, Unit& guard, const Unit& ward);

void guardInsertJob(World& world, Unit& unit, const GuardJob& job);

// Flyers circle their ward. One that has lost it looks for another.
void tickFlyingGuard(World& world, Unit& unit);
bool seekLostWard(World& world, Unit& unit);
void tickSeekGuard(World& world, Unit& unit);

}  // namespace missions
}  // namespace vh::sim
