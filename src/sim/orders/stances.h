#pragma once

#include <cstdint>

// How units behave without a command: whether they leave their post, and whether they fire of their own
// accord.
namespace vh::sim {

class World;
struct Unit;
struct UnitStanding;

// Whether the unit was told to stay where it is. HOLD FIRE keeps it from leaving its post for a fight as
// well, but it still makes room for others.
bool holdsPosition(const Unit& unit);

namespace orders {

// Gives a new unit the standing orders that its type and its player ask for.
void startObjectOrders(const World& world, Unit& unit);

// Takes one of the values in `stance`. A factory also keeps it for the units that it makes.
void setStance(World& world, std::int32_t id, std::int32_t stance);
// Writes down a fire order or a move order that somebody chose by itself, not with a stance.
void takeStandingOrder(UnitStanding& standing, bool fire, std::int32_t value);
// Sets the fire order or the move order to one of the values in `fire_order` or `move_order`.
void setStandingOrder(World& world, std::int32_t id, bool fire, std::int32_t value);

}  // namespace orders
}  // namespace vh::sim
