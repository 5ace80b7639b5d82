#pragma once

#include <functional>

namespace vh::sim {

class World;
struct Unit;

namespace missions {

// Runs `apply`, which gives the unit orders, so that they come before those that it has. With a full queue
// nothing happens.
void putInFront(World& world, Unit& unit, const std::function<void()>& apply);

}  // namespace missions
}  // namespace vh::sim
