/*
 * Opens a player's account with its first energy and metal, and adds up what he can store from a
 * base amount and his finished units.
 */
#include "sim/economy/stores.h"

#include "sim/economy/ledger.h"
#include "sim/types/unit_type.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim {

void setStartResources(World& world, int player, float energy, float metal) {
    if (player < 0 || static_cast<std::size_t>(player) >= world.roster.players.size()) return;
    PlayerEconomy& economy = world.roster.players[static_cast<std::size_t>(player)].economy;
    const auto open = [](const PlayerLedger& account, float amount) {
        constexpr float smallestStore = 200;
        account.stored = amount;
        // The base holds at least the opening amount: 1000 gives a base of 1000, while 50 still
        // gives 200.
        account.baseStorage = std::max(smallestStore, amount);
    };
    open(ledgerOf(economy, Resource::Energy), energy);
    open(ledgerOf(economy, Resource::Metal), metal);
    economy.active = true;
    economy.nextSettleTick = world.clock.tick;
}

Stores storesOf(const PlayerEconomy& economy, std::span<const Unit* const> units) {
    // A positive override stands for both resources and replaces the whole sum, units and base
    // alike.
    if (economy.storageOverride > 0) return {economy.storageOverride, economy.storageOverride};
    Stores stores;
    for (const Unit* const unit : units) {
        if (unit->underConstruction) continue;
        stores.energy += unit->type->energyStorage;
        stores.metal += unit->type->metalStorage;
    }
    return {stores.energy + economy.baseEnergyStorage, stores.metal + economy.baseMetalStorage};
}

}  // namespace vh::sim
