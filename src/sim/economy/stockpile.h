#pragma once

#include <cstdint>

// The missiles of a silo. They are built beside its orders, and only taking them back or a stop ends that.
namespace vh::sim {

class World;
struct Unit;

namespace stockpile {

// Queues so many missiles for the slot. A negative count takes missiles off the queue, the begun one last.
void orderBuildWeapon(World& world, std::int32_t id, int slot, std::int32_t count);
// Counts the missiles that are still to be built, with the one that is under way.
std::int32_t queuedStock(const Unit& unit, int slot);
// Returns how much of the next missile has been paid for, from 0 to 1.
float stockProgress(const Unit& unit, int slot);

// Builds and pays, once in every turn of an armed unit.
void tick(const World& world, Unit& unit);

}  // namespace stockpile
}  // namespace vh::sim
