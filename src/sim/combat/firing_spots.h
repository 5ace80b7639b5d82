#pragma once

#include "sim/world/unit.h"

// Where a unit goes to get a clear shot.
namespace vh::sim {

class World;

namespace combat {

int approachSlot(const Unit& unit);  // the weapon that decides how near; -1 unarmed
bool chasesOnOrderSlot(const Unit& unit);
bool approachNeedsClearLine(const Unit& unit, const Unit& target);
bool slotNeedsFacing(const UnitType& type);  // aims with its body

// Sends the unit to the nearest place from which the slot can hit, when shots from here keep being blocked.
// False when there is none, or when it has been tried too often.
bool repositionForShot(World& world, Unit& unit, const Unit& target, int slot);

}  // namespace combat
}  // namespace vh::sim
