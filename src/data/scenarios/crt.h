#pragma once

#include "base/bytes.h"

#include <array>
#include <cstdint>
#include <string>
#include <vector>

// The rule file beside a map, in which its author places units and writes rules for the players. Values are
// kept as the file has them; whoever uses one judges it.
namespace vh::crt {

// Owners 0 to 9 are the seats. The units of this one belong to nobody.
constexpr std::int32_t neutralOwner = 10;

// The comments name the arguments. Every comparison is strict.
enum class ConditionCode : std::int32_t {
    AtStart,
    TimeAfter,   // seconds
    TimeBefore,  // seconds
    TimerAbove,  // timer, seconds
    TimerBelow,
    KillsAbove,  // count, type
    KillsBelow,
    MostKills,  // type
    FewestKills,
    LossesAbove,  // count, type
    LossesBelow,
    MostLosses,  // type
    FewestLosses,
    MostUnitsInRegion,  // type, region
    FewestUnitsInRegion,
    UnitsInRegionAbove,  // count, type, region
    UnitsInRegionBelow,
    FlagAbove,  // flag, value
    FlagBelow,
    Always,
    Never,
    EnemiesBelow,  // count
    EnemiesAbove,
    RandomPercent,   // percent
    ResourcesBelow,  // amount
    ResourcesAbove,
};

enum class ActionCode : std::int32_t {
    StartCountdown,  // timer, seconds
    StartTimer,
    SetFlag,    // flag, value
    AddToFlag,  // value, flag
    SubtractFromFlag,
    Win,
    Lose,
    CreateUnit,  // type, region
    DestroyUnits,
    CaptureUnits,
    HealUnits,  // type, points, region
    DamageUnits,
    ShowGameTime,
    ShowMessage,  // player, text
    DisableGroup,
    MoveUnits,   // type, from region, to region
    SetStorage,  // amount
    SetResources,
    AddResources,
    SubtractResources,
    ClearStorage,
    TeamWins,
    TeamLoses,
    EnemiesWin,
    EnemiesLose,
    ShowFlag,  // player, text before, flag, text after
};

struct Rule {
    std::int32_t opcode = 0;  // A ConditionCode or an ActionCode, or a number that means nothing.
    std::array<std::string, 5> args{};
    bool operator==(const Rule&) const = default;
};

// When all its conditions hold, a group runs its actions in order.
struct RuleGroup {
    std::vector<Rule> conditions, actions;
    bool empty() const { return conditions.empty() && actions.empty(); }
    bool operator==(const RuleGroup&) const = default;
};

struct TypeSetting {
    std::string typeName;
    std::int32_t healthPercent = 100;  // Only carried along.
    std::int32_t armorPercent = 100, damagePercent = 100, kills = 0;
    bool operator==(const TypeSetting&) const = default;
};

struct PlacedUnit {
    std::string typeName{}, unitName{};
    std::int32_t cellX = 0, cellY = 0;  // The first cell of its footprint.
    std::int32_t z = 200;               // Only carried along.
    std::int32_t owner = 0;
    std::int32_t healthPercent = 100, armorPercent = 100, damagePercent = 100;
    std::int32_t heading = 0;  // Degrees.
    std::int32_t kills = 0;
    bool operator==(const PlacedUnit&) const = default;
};

struct Region {
    std::string name;
    std::int32_t x1 = 0, y1 = 0, x2 = 0, y2 = 0;  // Cells; both corners belong to it.
    bool operator==(const Region&) const = default;
};

struct Scenario {
    float version = 3;  // 0 marks a file that could not be read.
    std::vector<TypeSetting> typeSettings{};
    std::vector<PlacedUnit> units{};
    // Every player runs list 0, and player p list p + 1 after it.
    std::vector<std::vector<RuleGroup>> ruleLists{};
    std::vector<Region> regions{};
    bool operator==(const Scenario&) const = default;
};

// The rules run every second on every peer, so a file may not ask for more than this many groups and rules.
// Those that every player runs count ten times.
constexpr std::uint64_t mostRules = 65536;

// Never throws for what the file holds: any fault gives an empty scenario of version 0. Files of versions 1
// and 2 know eight seats, and are renumbered.
Scenario parse(ByteView file);
// Writes the scenario's own version where that can hold it, and otherwise version 3.
Bytes write(const Scenario& scenario);

}  // namespace vh::crt
