#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

namespace vh::crt {
struct Rule;
}

// What the scripts of a campaign mission and of a map's own scenario remember. They are run by sim/scenario;
// here is only what lower folders and the readers of a World need.
namespace vh::sim {

class World;
struct ScenarioProgram;
struct Unit;
struct UnitType;

// How a mission has ended, or a scenario for one player. Replays and messages carry these numbers.
namespace verdict {
constexpr std::int8_t lost = -1, open = 0, won = 1;
}

// In a mission one person plays against one computer.
constexpr int missionHuman = 0, missionComputer = 1;

struct MissionCondition {
    enum class Kind : std::uint8_t {
        MoveUnitToRadius,
        KillEnemyCommander,
        DestroyAllUnits,
        KillAllMobileUnits,
        KillAllOfType,
        KillUnitType,
        VictoryTimerRunsOut,
        UnitTypePassesX,
        UnitTypePassesZ,
        CommanderKilled,
        AllUnitsKilled,
        AllUnitsKilledOfType,
        UnitTypeKilled,
        DeathTimerRunsOut,
        AnyUnitPassesX,
        AnyUnitPassesZ,
        BuildUnitType,
        CaptureUnitType,
    };

    Kind kind = Kind::DestroyAllUnits;
    bool victory = true;  // All victory conditions together win a mission; any one of the others loses it.
    const UnitType* type = nullptr;  // Null when the kind names none, or the name is unknown.
    bool anyType = false;
    std::array<std::int32_t, 3> params{};  // Map units, seconds or a count, as the kind has it.

    bool met = false;
    bool soundPlayed = false;
    std::int32_t counter = 0;  // Losses that a counting kind still waits for.
};

struct MissionScript {
    std::vector<MissionCondition> conditions;
    std::array<const UnitType*, 2> commanderTypes{};  // By player.
    bool enabled = true;                              // A mission without units is never decided.
    std::int32_t ticks = 0;
    std::int32_t countdown = -1;  // Evaluations until the pending outcome holds; -1 while none is pending.
    std::int32_t pendingOutcome = verdict::open;
    std::int32_t outcome = verdict::open;
};

// What a scenario remembers for one player. Each player runs the rules with flags and timers of his own.
struct ScenarioPlayer {
    struct Timer {
        std::int32_t value = 0;  // Seconds.
        bool countUp = false;
    };
    struct Deaths {
        std::map<std::string, std::int32_t> byType;
        std::string firstType;  // Stands in for a type that a rule misspells.
    };

    std::int8_t outcome = verdict::open;         // The first decision stands.
    std::map<std::uint8_t, std::int32_t> flags;  // A flag is known by the first letter of its name.
    std::map<std::int32_t, Timer> timers;
    Deaths kills, losses;
    std::vector<std::uint8_t> done;  // For each of his rule groups: it has switched itself off.
};

// Hears of each rule group that fires, with action -1 and no rule, and then of each of its actions.
using RuleTrace = std::function<void(int tick, int player, int group, int action, const crt::Rule* rule)>;

struct ScenarioScript {
    struct Message {
        std::int32_t tick = 0;
        std::int32_t player = -1;  // -1 means everybody.
        std::string text;
    };
    static constexpr std::size_t mostMessages = 256;

    std::shared_ptr<const ScenarioProgram> program;  // The rules, which all copies of the World share.
    std::uint32_t activeMask = 0;                    // A bit for each player who takes part.
    std::vector<ScenarioPlayer> players;
    std::int32_t elapsedTicks = 0;

    // The rest differs between peers, or only shows, and is no part of the digest.
    bool showGameTime = false;
    std::int32_t localSeat = -1;   // Whose messages this process shows; -1 shows all.
    std::deque<Message> messages;  // The oldest go when nobody takes them.
    RuleTrace traceHook;

    bool takesPart(int player) const { return player >= 0 && player < 32 && (activeMask >> player & 1); }
};

// Returns the mission's verdict, which is open in a match that is no mission.
int missionOutcome(const World& world);

// True when the rules of a scenario decide the match, and not who has units left.
bool hasScenarioOutcomes(const World& world);
// Returns the verdict for one player. That of the whole match is open until every player has his, and then
// won if anybody has won.
constexpr int wholeMatch = -1;
int scenarioOutcome(const World& world, int player);

// Takes the scenario's messages out of the World, and returns those that are meant for the local seat.
std::vector<ScenarioScript::Message> drainMessages(World& world);

// Announces a victory condition the first time that it is seen met.
void emitConditionSound(World& world, MissionCondition& condition);
// Tells a mission that somebody has captured the unit, which still has its old owner.
void unitCaptured(World& world, const Unit& unit);

// True in a mission and in a match that plays a scenario.
bool hasScript(const World& world);
// These two list a loss for the scripts, which hear of it at the end of the tick.
void noteDeath(World& world, const Unit& unit);
void noteOwnerChange(World& world, const Unit& unit);

// Folds whichever scripts are attached into the state digest.
void foldScripts(const World& world, std::uint64_t& hash);

}  // namespace vh::sim
