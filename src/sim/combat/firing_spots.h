#pragma once

#include "sim/world/order_facts.h"
#include "sim/world/tick_output.h"
#include "sim/world/unit.h"

#include <optional>

// Where a unit goes to get a clear shot.
namespace vh::sim {

class World;

namespace combat {

// Returns the slot whose range decides how near the unit goes, or -1 when it is unarmed.
int approachSlot(const Unit& unit);
bool chasesOnOrderSlot(const Unit& unit);
bool approachNeedsClearLine(const Unit& unit, const Unit& target);
// True when the unit can drive to some place from which the slot would have the target in range.
bool canGetAt(const World& world, const Unit& unit, const Unit& target, int slot);
// True when the type has to turn its body to aim.
bool slotNeedsFacing(const UnitType& type);

// Sends the unit to the nearest place from which the slot can hit, when shots from here keep being blocked.
// False when there is none, or when it has been tried too often.
bool repositionForShot(World& world, Unit& unit, const Unit& target, int slot);

// True after such a search has found none, or too many that did not help.
bool knowsNoBetterPlace(const UnitBlocked& memory);

// True when the slot's barrel cannot be lowered far enough for the target, so that going nearer is of no use.
bool isTooNear(const World& world, const Unit& unit, const Unit& target, int slot);
// Sends a unit that is too near to a place from which it can fire. Returns false when it finds none.
bool backOff(World& world, Unit& unit, const Unit& target, int slot);
// The same for a point on the ground. Returns none when the unit is not too near, or finds no such place.
std::optional<GroundPoint> standOffFrom(const World& world, const Unit& unit, const Point3& point, int slot);

}  // namespace combat
}  // namespace vh::sim
