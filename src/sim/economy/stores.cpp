#include "sim/economy/stores.h"

#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim {

void setStartResources(World& world, int player, float energy, float metal) {
    constexpr float smallestStore = 200;
    if (player < 0 || static_cast<std::size_t>(player) >= world.roster.players.size()) return;
    PlayerEconomy& economy = world.roster.players[static_cast<std::size_t>(player)].economy;
    economy.energy = energy;
    economy.metal = metal;
    economy.baseEnergyStorage = std::max(smallestStore, energy);
    economy.baseMetalStorage = std::max(smallestStore, metal);
    economy.active = true;
    economy.nextSettleTick = world.clock.tick;
}

}  // namespace vh::sim
