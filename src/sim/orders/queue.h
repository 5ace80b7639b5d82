#pragma once

#include "sim/world/order_facts.h"
#include "sim/world/unit.h"

#include <cstdint>
#include <functional>
#include <vector>

// The edits of a unit's order queue that all of its missions share.
namespace vh::sim {

class World;

// True when the unit will leave its place after the front order.
bool movementQueued(const Unit& unit);
// True for a builder that has reached the site of its front order.
bool standsAtSite(const Unit& unit);
// Turns a move into an attack-move.
void markFightLeg(Order& order);

// A new order that only says where. What is to be done there is for the caller to add.
Order orderAt(const World& world, Fixed x, Fixed z);
// Goes to a point of the map, by land or by air. It takes the next route token.
Order moveOrder(World& world, const UnitType& type, Fixed x, Fixed z);

// The current order becomes a route: its legs in front, the last of them in its place and with its state.
void replaceLeg(Unit& unit, const std::vector<Order>& legs);

// Ends the current order and all that was put in front of it.
void dropLeg(World& world, Unit& unit);

// Takes out the orders that are meant, wherever they stand, with the legs that lead to them.
void removeOrders(Unit& unit, const std::function<bool(const Order&)>& isMeant);

// Ends the current order as dropLeg does, and queues it again behind all others.
void moveToBack(World& world, Unit& unit);

// Call this when the current order ends. It lifts the wait before the unit's next route search, except that
// an order with a ground mission or a goal area lifts it only as far as allowSearch does.
void noteOrderEnd(const World& world, Unit& unit);
// Lets the unit ask for a new route, unless its last search is less than 10 ticks old.
void allowSearch(const World& world, Unit& unit);

}  // namespace vh::sim
