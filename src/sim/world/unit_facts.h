#pragma once

#include "sim/core/require.h"
#include "sim/types/unit_type.h"
#include "sim/world/tick_output.h"
#include "sim/world/unit.h"
#include "sim/world/unit_script.h"

#include <algorithm>
#include <cstdint>

// What several fields of a unit say together.
namespace vh::sim {

class World;

bool isOn(const World& world, const Unit& unit);
// Returns the unit that did something for a player, or null when it is gone or has a new owner.
Unit* culprit(World& world, std::int32_t id, int player);
inline Fixed heightOf(const Unit& unit) {
    return unit.type && unit.type->canFly ? unit.flightHeight : unit.groundHeight;
}
inline Point3 placeOf(const Unit& unit) { return {unit.x, heightOf(unit), unit.z}; }
// Returns the factor by which the road or the water under the unit changes its speed.
Fixed terrainFactor(const Unit& unit);
// Returns the unit's top speed on the ground it stands on, in 1/65536 map units a tick.
std::int64_t topSpeedHere(const Unit& unit);
// True on maps whose sea eats what drives on its bottom, for a type that does.
bool isHurtBySea(const World& world, const UnitType& type);
// Returns the first order that is no leg, or null when the queue is empty.
const Order* currentOrder(const Unit& unit);
// True while the World itself moves the unit out of somebody's way.
bool movedAside(const Unit& unit);
// Returns the formation that the unit moves in, 1 to 99, or 0 when it is in none.
std::int32_t rirozoFormationGroup(const World& world, const Unit& unit);
// Ids of flyers, structures and each player's units, brought up to date when the roster has changed.
void syncUnitLists(World& world);

// Returns the unit's script record, which converts to false when it has no script.
UnitScript& scriptOf(World& world, const Unit& unit);
const UnitScript& scriptOf(const World& world, const Unit& unit);

// Returns the position of the current order. `currentOrder` is for units that may have none.
inline std::size_t currentIndex(const Unit& unit) {
    require(!unit.orders.empty(), "a unit without orders is asked for its current one");
    const auto commanded = std::ranges::find(unit.orders, true, &Order::base);
    const auto index = static_cast<std::size_t>(commanded - unit.orders.begin());
    return std::min(index, unit.orders.size() - 1);
}

inline Order& currentOf(Unit& unit) { return unit.orders[currentIndex(unit)]; }
inline const Order& currentOf(const Unit& unit) { return unit.orders[currentIndex(unit)]; }

// The current order of a ground unit if it is a plain move; without fights and patrols if so asked.
Order* groundMissionOrder(Unit& unit, bool withFightAndPatrol);
const Order* groundMissionOrder(const Unit& unit, bool withFightAndPatrol);
// The current order if it needs a route: such a move, or an order with an area for its goal.
Order* navigationMissionOrder(Unit& unit);
const Order* navigationMissionOrder(const Unit& unit);

}  // namespace vh::sim
