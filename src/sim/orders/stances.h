#pragma once

#include <cstdint>

// How units behave without a command: whether they leave their post, and whether they fire of their own
// accord.
namespace vh::sim {

class World;
struct Unit;

namespace orders {

void startObjectOrders(const World& world, Unit& unit);  // as its type and its player want it

// 0 roams and fires, 1 holds its post, 2 holds its fire. Factories keep a stance for what they make; 3
// forgets it.
void setStance(World& world, std::int32_t id, std::int32_t stance);
void setStandingOrder(World& world, std::int32_t id, bool fire, std::int32_t value);  // 0 to 2

}  // namespace orders
}  // namespace vh::sim
