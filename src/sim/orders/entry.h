#pragma once

#include "sim/orders/queue.h"
#include "sim/world/convoys.h"

#include <cstdint>
#include <functional>
#include <optional>

// How orders get into a unit's queue: from players, from scripts, and from the simulation itself. Points are
// map units. Whoever is gone or dying takes no orders, and nobody is told.
namespace vh::sim {

class World;

namespace orders {

constexpr std::size_t mostRallyOrders = 32;

// Without `append` the order takes the place of all others.
void order(World& world, std::int32_t id, float x, float z, bool append, ConvoyClass kind = ConvoyClass::Move,
           std::optional<OrderIdentity> identity = {});
void attackMove(World& world, std::int32_t id, float x, float z, bool append);

// A patrol goes to and fro between the point and where the unit is now; queuePatrol adds a point.
void patrol(World& world, std::int32_t id, float x, float z);
void queuePatrol(World& world, std::int32_t id, float x, float z);
void patrolTo(World& world, std::int32_t id, float x, float z, bool append,
              std::optional<OrderIdentity> identity = {});

// With the group navigator, puts a new move, attack-move or patrol into a convoy, unless `identity` names
// one.
void identify(World& world, const Unit& unit, Order& made, ConvoyClass kind,
              std::optional<OrderIdentity> identity = {});

// For orders that look for their way themselves, or need none. Both answer false when the queue is full.
bool addOrder(World& world, Unit& unit, Order order, bool append);
bool appendOrder(const World& world, Unit& unit, Order order);
// Empties the queue and cancels the search for a route.
void clearOrders(World& world, Unit& unit);

// Factories do not carry orders out; they hand them to what they make. False: the unit is no factory.
bool setRally(Unit& unit, const Order& order, bool append);

// Returns the unit if it lives and can take orders, otherwise null.
Unit* taker(World& world, std::int32_t id);
bool isFactory(const Unit& unit);
bool isFull(const World& world, const std::vector<Order>& queue);

}  // namespace orders
}  // namespace vh::sim
