#pragma once

#include <cstdint>

namespace vh::sim {

class World;

enum class Dance : std::uint8_t { Headbang = 0, Disco = 1 };  // PlayerStats::danceKind

// Nothing but a show: no rule of the match asks who dances. Id 0 means every commander of the player. All of
// a player's dancers do the same, the last that was asked for.
void setDancing(World& world, int player, std::int32_t id, Dance kind, bool on);

}  // namespace vh::sim
