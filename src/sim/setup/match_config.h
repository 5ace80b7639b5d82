#pragma once

#include "sim/world/world_state.h"

#include <cstdint>
#include <string>
#include <vector>

namespace vh::hpi {
class Vfs;
}

namespace vh::sim {

enum class StartMode : std::uint8_t { Fixed = 0, Random = 1, BySlot = 2 };

struct MatchSlot {
    bool active = false;  // holds a player
    std::int32_t side = 0;
    std::int32_t team = 0;
    float resourceMultiplier = 1;
    bool isAi = false;
    bool defensive = false;
    bool safeNukes = false;
};

// All that one match starts from. Every peer builds its World from an equal record, so it holds plain values
// and knows no room, connection or view.
struct MatchConfig {
    const hpi::Vfs* dataSet = nullptr;  // must outlive the set-up
    std::string mapName;                // a terrain file of the data set, or the id of a generated map
    std::vector<MatchSlot> slots;       // slot i is seat i; at most 10
    bool allowMapScenario = true;       // false for missions, which bring their own content
    bool mapScenario = false;
    bool cheatCodes = false;
    bool cheatCodesExplored = false;
    bool mapExplored = false;
    bool fullVision = false;
    bool trueLineOfSight = false;
    RuleTrace ruleTrace;
    std::int32_t localSeat = -1;
    float startMetal = 1000;
    float startEnergy = 1000;
    std::int32_t schemaIndex = -1;  // -1: the one that fits the number of seats
    std::int32_t unitCap = 0;       // 0 or less: the built-in values
    bool commanderDeathContinues = true;
    PathfindingMode pathfinding = PathfindingMode::Retail;
    bool patrolReclaim = true;
    bool doubleSight = false;
    bool startingArmy = false;
    bool startingArmyAtOnce = false;  // otherwise it arrives in stages
    StartMode startMode = StartMode::Fixed;
    std::uint32_t seed = 0;
    std::int32_t benchmarkLevel = 0;  // 1 to 6; 0 = an ordinary match
};

}  // namespace vh::sim
