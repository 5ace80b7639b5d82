#pragma once

#include "sim/core/fixed.h"

#include <array>
#include <cstdint>
#include <limits>
#include <vector>

namespace vh::sim {

struct PlayerEconomy {
    float energy = 0, metal = 0, energyStorage = 0, metalStorage = 0;
    float baseEnergyStorage = 0, baseMetalStorage = 0;
    float storageOverride = 0;  // above 0 it replaces both capacities
    bool active = false;
    std::uint32_t nextSettleTick = 0;
    float energyReceived = 0, metalReceived = 0, energyGiven = 0, metalGiven = 0;
    float lastEnergyReceived = 0, lastEnergyGiven = 0, lastMetalReceived = 0, lastMetalGiven = 0;
    float energyDemand = 0, metalDemand = 0, energyShortfall = 0, metalShortfall = 0;
    float energyIncome = 0, metalIncome = 0, energyExpense = 0, metalExpense = 0;     // last period
    double energyProduced = 0, metalProduced = 0, energyWasted = 0, metalWasted = 0;  // whole match
    float incomeMultiplier = 1.0f;
    std::uint8_t sharing = 0;  // 1 shares metal, 2 energy
    float energyShareThreshold = 0, metalShareThreshold = 0;
};

struct PlayerStats {
    std::int32_t unitCount = 0, unitsSpawned = 0, losses = 0, kills = 0;
    std::int32_t combatCount = 0;       // hits given or taken
    std::uint8_t danceKind = 0;         // 1 disco, 0 headbang
    std::vector<std::int32_t> dancers;  // ascending; nobody dances while it is empty
};

struct Player {
    bool computer = false;
    bool defensive = false;  // its new units hold their ground
    bool safeNukes = false;
    bool present = false;
    std::int32_t team = -1;
    bool defeated = false;

    PlayerEconomy economy;

    std::vector<std::uint32_t> visibleEnemies;  // ascending ids
    bool hasTargeting = false;
    std::vector<std::uint32_t> radarTargets;
    std::uint32_t listsTick = 0;                                          // when these lists were made
    std::int32_t sweepCursor = std::numeric_limits<std::int32_t>::max();  // where the last fire sweep stopped
    std::array<std::uint64_t, 2> aiGroupMask{};                           // groups that move as formations

    PlayerStats stats;
};

}  // namespace vh::sim
