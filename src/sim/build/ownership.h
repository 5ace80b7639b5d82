#pragma once

#include "sim/world/unit.h"

#include <cstdint>

namespace vh::sim {

class World;

namespace build {

void capture(World& world, std::int32_t id, std::int32_t targetId, bool append);
bool captureUnit(World& world, Unit& unit, int player);
bool canGiveUnit(const World& world, std::int32_t id, int fromPlayer, int toPlayer);
bool giveUnit(World& world, std::int32_t id, int fromPlayer, int toPlayer);
bool changeOwner(World& world, Unit& unit, int newOwner);

}  // namespace build
}  // namespace vh::sim
