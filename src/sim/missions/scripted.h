#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Orders that only mission scripts give, and the missiles of a silo.
namespace vh::sim {

class World;

namespace missions {

void orderWait(World& world, std::int32_t id, float seconds, bool append, std::int32_t radius);
void orderWaitAttack(World& world, std::int32_t id, bool append, std::int32_t watchedId);
void orderAttackType(World& world, std::int32_t id, const UnitType* type, bool append);
void orderSelfDestruct(World& world, std::int32_t id, bool append);
void orderMakeSelectable(World& world, std::int32_t id);
void orderTrain(World& world, std::int32_t factoryId, const UnitType* type, std::int32_t count, bool append);

// Queues so many missiles for the slot. A negative count takes missiles off the queue.
void orderBuildWeapon(World& world, std::int32_t id, int slot, std::int32_t count);
std::int32_t queuedStock(const World& world, const Unit& unit, int slot);

// Carries out the front order if it is one of these, and ends it. The body only has to stay where it is. The
// queue must not be empty.
void tickScriptedOrder(World& world, Unit& unit);

}  // namespace missions
}  // namespace vh::sim
