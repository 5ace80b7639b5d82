#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Units that change hands: by capture, as a gift, or because a scenario says so.
namespace vh::sim {

class World;

namespace build {

// Sends a builder to take over another player's unit. When it has done its work, changeOwner follows.
void capture(World& world, std::int32_t id, std::int32_t targetId, bool append);

// True when the unit may be handed to that player, who must be an ally.
bool canGiveUnit(const World& world, std::int32_t id, int fromPlayer, int toPlayer);
bool giveUnit(World& world, std::int32_t id, int fromPlayer, int toPlayer);

// The unit begins anew for its new player: all that it did, and all that others did with it, ends. False when
// that player may not have it.
bool changeOwner(World& world, Unit& unit, int newOwner);

}  // namespace build
}  // namespace vh::sim
