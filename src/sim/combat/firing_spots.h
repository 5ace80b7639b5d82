#pragma once

#include "sim/world/unit.h"

// Where a unit goes to get a clear shot.
namespace vh::sim {

class World;

namespace combat {

int approachSlot(const World& world, const Unit& unit);  // the weapon that decides how near; -1 unarmed
bool chasesOnOrderSlot(const Unit& unit);
bool approachNeedsClearLine(const World& world, const Unit& unit, const Unit& target);
bool slotNeedsFacing(const UnitType& type);
bool repositionForShot(World& world, Unit& unit, const Unit& target, int slot);

}  // namespace combat
}  // namespace vh::sim
