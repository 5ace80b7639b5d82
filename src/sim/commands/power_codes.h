#pragma once

#include "net/wire/power_code.h"

namespace vh::sim {

class World;

// What a player may type into the chat line where the match allows it. `argument` says what a code that can
// do several things should do. `target` is a seat counted from 1, or 0 for the player's own.
void applyPowerCode(World& world, int player, net::PowerCode code, std::uint8_t argument,
                    std::int32_t target);

}  // namespace vh::sim
