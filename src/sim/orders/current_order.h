#pragma once

#include "sim/core/cells.h"
#include "sim/world/order_facts.h"
#include "sim/world/unit.h"

#include <cstdint>

// Which of a unit's orders it works on, what that order asks of it, and when it is fulfilled.
namespace vh::sim {

class World;

// Says whether a mission runs in this turn and which events woke it. `runs` is false while it still waits.
struct Dispatch {
    bool runs = false;
    std::uint32_t events = 0;
};
Dispatch takeEvents(Unit& unit, RetailMissionState& mission, std::uint32_t now);

RetailGroundPoint wholePoint(Fixed x, Fixed z);
std::int32_t distance(RetailGroundPoint a, RetailGroundPoint b);

// The middle of the footprint, `size` cells long, that lies on whole cells about the goal.
Fixed snappedGoal(Fixed goal, std::int32_t size);

// Moves the goal to where the unit's footprint covers whole cells and begins a new stretch at the unit. The
// goal as it was given stays behind, so that a second call starts from it again.
void resetGroundSegment(const Unit& unit, Order& order);

bool standsOnRing(const Unit& unit, const RetailRingGoal& ring);
// True when the unit is near enough to the order's goal to have arrived.
bool groundMissionAccepts(const Unit& unit, const Order& order);
// True when it would have arrived with its footprint beginning on this cell.
bool groundMissionAcceptsCell(const Unit& unit, const Order& order, Cell here);

bool plainFlightPatrol(const Unit& unit);

// The mission words that a unit reports, in the bits of the classic game.
std::uint32_t retailOrderFlags(const World& world, const Unit& unit, const Order& order);
std::uint32_t retailMissionFlags(const World& world, const Unit& unit);

// Returns what a mission script has attached to the order, or null.
const ScriptedOrder* scriptedOrderOf(const World& world, const Order& order);
ScriptedOrder* scriptedOrderOf(World& world, const Order& order);
// Tells a scripted order to train that the factory has finished one more unit.
void countTrained(World& world, const Unit& factory, const UnitType& type);

}  // namespace vh::sim
