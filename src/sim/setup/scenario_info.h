#pragma once

#include <cstdint>
#include <string>

namespace vh::hpi {
class Vfs;
}

// What a room needs to know of a map's scenario before anybody plays it.
namespace vh::sim {

class TypeRegistry;

enum class ScenarioStatus : std::uint8_t {
    Playable,
    NoScenario,
    LeftoverRules,  // The map declares no scenario, but a rule file with content lies beside it.
    FileMissing,
    FileDamaged,
    Empty,
    OwnerInvalid,
    UseOnlyBroken,
    UnitMissing,
};

// Bit 0 stands for the first seat.
using SeatMask = std::uint16_t;
constexpr SeatMask allSeats = 0x3FF;

struct ScenarioInfo {
    ScenarioStatus status = ScenarioStatus::NoScenario;
    bool hasScenario = false;
    bool authored =
        false;  // The map editor has saved it for a test, so it is played without being asked for.
    bool rulesLoaded = false;
    std::int32_t placedUnits = 0;
    SeatMask unitSeats = 0, ruleSeats = 0;  // Those that own placed units, and that have rules of their own.
    bool everyoneRules = false;
    bool victoryRules = false;       // Some rule lets somebody win or lose.
    std::int32_t useOnlyCount = -1;  // Types that may be built; -1 without a usable list.
    bool useOnlyMissing = false;
    SeatMask armySeats = allSeats;  // Those that get something to fight, build or move with.
    std::string detail;             // The broken list or the missing type.

    SeatMask neededSeats() const { return unitSeats | ruleSeats; }
    bool hasContent() const { return placedUnits > 0 || ruleSeats != 0 || everyoneRules; }
    // True when a room can ask for the scenario.
    bool isOffered() const { return hasScenario && rulesLoaded && hasContent(); }
    // True when a match on this map plays the scenario. `asked` is the room's rule.
    bool isPlayed(bool asked) const { return authored ? hasScenario && rulesLoaded : asked && isOffered(); }
};

// Never throws for what the files hold. Without a registry no type can be missing and every seat has an army.
ScenarioInfo inspectScenario(const hpi::Vfs& data, const std::string& mapPath, const TypeRegistry* registry);

}  // namespace vh::sim
