#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Orders that only mission scripts give.
namespace vh::sim {

class World;

namespace missions {

void orderWait(World& world, std::int32_t id, float seconds, bool append, std::int32_t radius);
void orderWaitAttack(World& world, std::int32_t id, bool append, std::int32_t watchedId);
void orderAttackType(World& world, std::int32_t id, const UnitType* type, bool append);
void orderSelfDestruct(World& world, std::int32_t id, bool append);
void orderMakeSelectable(World& world, std::int32_t id);
void orderTrain(World& world, std::int32_t factoryId, const UnitType* type, std::int32_t count, bool append);

// Carries out the front order if it is one of these, and ends it. The body only has to stay where it is.
void tickScriptedOrder(World& world, Unit& unit);

}  // namespace missions
}  // namespace vh::sim
