#pragma once

#include "net/wire/pathfinding_mode.h"
#include "sim/core/shared_array.h"
#include "sim/core/ticks.h"
#include "sim/world/entity_slots.h"
#include "sim/world/player.h"
#include "sim/world/scenario_state.h"
#include "sim/world/unit.h"
#include "sim/world/unit_script.h"

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

// The areas of the World that belong to no other subsystem.
namespace vh::sim {

struct Weapon;

using net::PathfindingMode;

struct Clock {
    std::uint32_t tick = 0;
    std::int32_t gameSeed = 1;
    std::uint32_t crtSeed = 0;
    bool crtUsed = false;           // only then the second generator enters the digest
    std::uint64_t orderSerial = 0;  // last route token handed out
};

// What a scenario says about all units of a type.
struct TypeSetting {
    std::int32_t armourPercent = 100, damagePercent = 100, kills = 0;
};

// What match set-up decided, and the switches that power codes turn.
struct Rules {
    bool doubleSight = false, trueLineOfSight = false, mapExplored = false, fullVision = false;
    bool commanderDeathContinues = true;
    bool patrolReclaim = true;  // builders on patrol look for work
    bool powerCodes = false, doubleDamage = false, halfDamage = false;
    std::uint16_t exploredViewPlayers = 0;  // bit per player: explored ground counts as seen
    std::uint16_t mapExploredPlayers = 0;
    bool buildRestricted = false;
    std::vector<std::string> buildRestrictions;  // sorted lower-case type names
    PathfindingMode pathfindingMode = PathfindingMode::Retail;
    std::map<std::string, TypeSetting> typeSettings;  // by lower-case type name
    float timeMultiplier = 0, killMultiplier = 50;    // score per 60 ticks and per kill
    std::int32_t unitLimit = 0;                       // units a player may own; 0 or less: no limit
    bool lavaWorld = false, noSeaLevelTrigger = false;
    std::int32_t waterDamage = 0;
    std::uint64_t mapDigest = 0;
    std::int32_t gravityPerTick = 8155, mapGravity = 112;
    float tidalStrength = 0.5f;
};

struct Roster {
    PlaneVector<Unit> units;              // ascending ids
    std::vector<std::int32_t> unitIndex;  // id to position; only spawning and compaction write it
    std::int32_t nextUnitId = 1;          // ids are never used again
    std::vector<std::int32_t> flyerIds, immobileIds;
    std::size_t listedUnits = 0;  // units that these two lists have taken in; 0 = begin anew
    std::array<std::vector<std::int32_t>, playerSlots> ownedIds;  // live units, for the fire sweeps
    EntitySlotTable entitySlots;
    std::vector<Player> players;
    std::int32_t playerLimit = -1;  // seats of the match once the special player exists
    std::int32_t winningTeam = -1;
};

struct OwnerChange {
    std::int32_t unitId = 0;
    const UnitType* type = nullptr;
    std::int32_t previousOwner = 0, attackerOwner = 0;
};

// Units that arrive at a fixed tick: a starting army, or a wave of a benchmark.
struct BenchStage {
    struct Entry {
        const UnitType* type = nullptr;
        float x = 0, z = 0;
        std::int32_t owner = 0;
    };
    std::int32_t tick = 0;
    std::vector<Entry> entries;
};

struct Scripts {
    std::vector<UnitScript> unitScripts;  // of each unit, at its position in the roster
    std::size_t unitScriptWeight = 0;     // of all of them
    std::vector<ScriptedOrder> scriptedOrders;
    Owned<MissionScript> mission;
    Owned<ScenarioScript> scenario;
    std::vector<std::int32_t> diedUnits;  // The losses that those two have not heard of yet.
    std::vector<OwnerChange> ownerChanges;
    std::vector<BenchStage> arrivalStages, benchWaves;
    std::uint32_t nextArrival = 0, nextWave = 0, releasedWaves = 0;
    bool benchRunning = false, benchMark = false;
};

struct Wind {
    std::int32_t minSpeed = 100, maxSpeed = 2000;
    std::uint32_t nextTick = 0;
    std::int32_t x = 0, z = 0, speed = 0, direction = 0;
    std::int32_t serial = 0;  // one up at each change
};

// What may fall from the sky, as the map or the game's own file says.
struct MeteorConfig {
    const Weapon* weapon = nullptr;    // null: nothing ever falls
    std::int32_t radius = 0;           // map units
    float density = 0;                 // meteors a second
    float duration = 0, interval = 0;  // seconds
    bool enabled = false;              // storms come by themselves
};

// The times of a meteor storm in ticks, and how far it has come.
struct MeteorStorm {
    std::int32_t gap = 1, duration = 0, interval = 0;
    std::int32_t centreX = 0, centreZ = 0;  // map units
    std::uint32_t nextStorm = 0, stormEnd = 0, nextShot = 0;
    bool scheduled = false, running = false;
};

struct Weather {
    bool windEnabled = false;
    Wind wind;
    MeteorConfig meteor;
    MeteorStorm storm;
};

}  // namespace vh::sim
