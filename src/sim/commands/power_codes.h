#pragma once

#include <cstdint>

namespace vh::sim {

class World;

// What a player may type into the chat line where the match allows it. `argument` says what a code that can
// do several things should do. `target` is a seat counted from 1, or 0 for the player's own.
void applyPowerCode(World& world, int player, std::int32_t code, std::uint8_t argument, std::int32_t target);

}  // namespace vh::sim
