#pragma once

#include "sim/world/unit.h"

// What work and shots cost.
namespace vh::sim {

class World;
struct Weapon;

namespace economy {

// Pays for one tick of construction. Returns the share that was done, or -1 when resources are short.
float econBuildFraction(World& world, Unit& builder, Unit& target);
bool econRepairStep(World& world, Unit& repairer, Unit& target);
// Pays for one tick of repair. Returns true when the target is whole.
bool payRepair(World& world, Unit& repairer, Unit& target);
bool payShot(World& world, Unit& unit, const Weapon& weapon, int slot);

// Adds reclaimed energy and metal to the builder's income, scaled by its owner's handicap.
void creditReclaimed(const World& world, Unit& builder, double energy, double metal);

void creditReclaimDeath(World& world, const Unit& dead);

}  // namespace economy
}  // namespace vh::sim
