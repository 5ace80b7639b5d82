#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Orders that only mission scripts give, and the missiles of a silo.
namespace vh::sim {

class World;

namespace orders {

std::uint16_t addScriptedOrder(World& world, const ScriptedOrder& order);  // 0 when the list is full
void compactScriptedOrders(World& world);

void orderWait(World& world, std::int32_t id, float seconds, bool append, std::int32_t radius);
void orderWaitAttack(World& world, std::int32_t id, bool append, std::int32_t watchedId);
void orderAttackType(World& world, std::int32_t id, const UnitType* type, bool append);
void orderSelfDestruct(World& world, std::int32_t id, bool append);
void orderMakeSelectable(World& world, std::int32_t id);

void orderBuildWeapon(World& world, std::int32_t id, int slot, std::int32_t count);  // below 0: takes back

void tickScriptedOrder(World& world, Unit& unit);
bool scriptedWaitDone(World& world, Unit& unit);  // asked every tick while the front order is a wait

}  // namespace orders
}  // namespace vh::sim
