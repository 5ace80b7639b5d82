/*
 * Binds references to the energy or the metal fields of an account, so that settlement and sharing
 * can do one calculation for either resource. A ledger copies nothing but the share bit: a write
 * through it lands in the account at once, even when the ledger itself is const. It must not
 * outlive the account it was made from.
 */
#pragma once

#include "sim/world/player.h"
#include "sim/world/unit.h"

#include <cstdint>

// Energy and metal follow the same rules, so these are written once, for whichever accounts they are given.
namespace vh::sim {

enum class Resource : std::int32_t { Energy = 0, Metal = 1 };  // as commands number them

struct UnitLedger {
    float &made, &used, &demand, &shortfall, &lastMade, &lastUsed;
};
inline UnitLedger ledgerOf(UnitAccount& a, Resource resource) {
    if (resource == Resource::Energy)
        return {a.energyMade,      a.energyUsed,     a.energyDemand,
                a.energyShortfall, a.lastEnergyMade, a.lastEnergyUsed};
    return {a.metalMade, a.metalUsed, a.metalDemand, a.metalShortfall, a.lastMetalMade, a.lastMetalUsed};
}

// ledgerOf fills this by position. A field added or moved here has to be moved in both of its
// branches, or a sum goes to the wrong account without a compile error.
struct PlayerLedger {
    float &stored, &storage, &baseStorage;
    float &received, &given, &lastReceived, &lastGiven;
    float &demand, &shortfall, &income, &expense;
    double &produced, &wasted;
    float& shareThreshold;
    // The bit of PlayerEconomy::sharing that belongs to the resource, not its number.
    std::uint8_t shareBit;
};
inline PlayerLedger ledgerOf(PlayerEconomy& e, Resource resource) {
    if (resource == Resource::Energy)
        return {e.energy,          e.energyStorage,        e.baseEnergyStorage,
                e.energyReceived,  e.energyGiven,          e.lastEnergyReceived,
                e.lastEnergyGiven, e.energyDemand,         e.energyShortfall,
                e.energyIncome,    e.energyExpense,        e.energyProduced,
                e.energyWasted,    e.energyShareThreshold, 2};
    return {e.metal,          e.metalStorage,        e.baseMetalStorage,
            e.metalReceived,  e.metalGiven,          e.lastMetalReceived,
            e.lastMetalGiven, e.metalDemand,         e.metalShortfall,
            e.metalIncome,    e.metalExpense,        e.metalProduced,
            e.metalWasted,    e.metalShareThreshold, 1};
}

}  // namespace vh::sim
