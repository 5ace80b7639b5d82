#pragma once

#include <span>

namespace vh::sim {

class World;
struct PlayerEconomy;
struct Unit;

// Opens a player's account. Ignored for a player who does not exist.
void setStartResources(World& world, int player, float energy, float metal);

// How much a player can keep who has these living units. His account says it from its first settlement on.
struct Stores {
    float energy = 0, metal = 0;
};
Stores storesOf(const PlayerEconomy& economy, std::span<const Unit* const> units);

}  // namespace vh::sim
