#pragma once

#include "sim/world/tick_output.h"
#include "sim/world/unit.h"
#include "sim/world/unit_script.h"

#include <cstdint>

// What several fields of a unit say together.
namespace vh::sim {

class World;

bool isOn(const World& world, const Unit& unit);
// Who did something for a player, as long as something of it is left, and under no new owner.
Unit* culprit(World& world, std::int32_t id, int player);
Fixed heightOf(const Unit& unit);
Point3 placeOf(const Unit& unit);
Fixed terrainFactor(const Unit& unit);        // on the road or in the water that it drives through
std::int64_t topSpeedHere(const Unit& unit);  // raw, with that factor
const Order* currentOrder(const Unit& unit);  // null when it has none
// Ids of flyers, structures and each player's units, brought up to date when the roster has changed.
void syncUnitLists(World& world);

UnitScript& scriptOf(World& world, const Unit& unit);  // false when the unit has none
const UnitScript& scriptOf(const World& world, const Unit& unit);

// The current order; the queue must not be empty.
std::size_t currentIndex(const Unit& unit);

inline Order& currentOf(Unit& unit) { return unit.orders[currentIndex(unit)]; }
inline const Order& currentOf(const Unit& unit) { return unit.orders[currentIndex(unit)]; }

// The current order of a ground unit if it is a plain move; without fights and patrols if so asked.
Order* groundMissionOrder(Unit& unit, bool withFightAndPatrol);
const Order* groundMissionOrder(const Unit& unit, bool withFightAndPatrol);
// The current order if it needs a route: such a move, or an order with an area for its goal.
Order* navigationMissionOrder(Unit& unit);
const Order* navigationMissionOrder(const Unit& unit);

}  // namespace vh::sim
