/*
 * Turns the rules of a scenario from texts into operands ready for use. rolesOf says what each
 * argument of a code stands for, Compiler reads the arguments by those roles, and compile sorts
 * the lists into common groups and each player's own. Groups keep the order of the file, which
 * gives them their numbers at run time. The program holds bare pointers to unit types, so the
 * types must outlive it.
 */
#include "sim/scenario/program.h"

#include "base/ascii.h"
#include "base/leading_integer.h"
#include "sim/types/type_registry.h"

#include <map>
#include <string>

namespace vh::sim::scenario {
namespace {

// What an argument stands for.
enum class Role { Number, Timer, Player, Flag, Type, Region, Destination, Text };
using Roles = std::vector<Role>;

// The place of a role in the list is the place of its argument in the rule. A code without a list
// of its own, or a value that the enumeration does not name, falls through to a lone number.
Roles rolesOf(crt::ConditionCode code) {
    using enum crt::ConditionCode;
    switch (code) {
        case TimerAbove:
        case TimerBelow:
            return {Role::Timer, Role::Number};
        case KillsAbove:
        case KillsBelow:
        case LossesAbove:
        case LossesBelow:
            return {Role::Number, Role::Type};
        case MostKills:
        case FewestKills:
        case MostLosses:
        case FewestLosses:
            return {Role::Type};
        case MostUnitsInRegion:
        case FewestUnitsInRegion:
            return {Role::Type, Role::Region};
        case UnitsInRegionAbove:
        case UnitsInRegionBelow:
            return {Role::Number, Role::Type, Role::Region};
        case FlagAbove:
        case FlagBelow:
            return {Role::Flag, Role::Number};
        case AtStart:
        case TimeAfter:
        case TimeBefore:
        case Always:
        case Never:
        case EnemiesBelow:
        case EnemiesAbove:
        case RandomPercent:
        case ResourcesBelow:
        case ResourcesAbove:
            break;
    }
    return {Role::Number};
}

Roles rolesOf(crt::ActionCode code) {
    using enum crt::ActionCode;
    switch (code) {
        case StartCountdown:
        case StartTimer:
            return {Role::Timer, Role::Number};
        case SetFlag:
            return {Role::Flag, Role::Number};
        case AddToFlag:
        case SubtractFromFlag:
            // Here the number is written before the flag, the other way round from SetFlag.
            return {Role::Number, Role::Flag};
        case CreateUnit:
        case DestroyUnits:
        case CaptureUnits:
            return {Role::Type, Role::Region};
        case HealUnits:
        case DamageUnits:
            return {Role::Type, Role::Number, Role::Region};
        case MoveUnits:
            // A rule with two regions needs two roles, or the second would overwrite the first.
            return {Role::Type, Role::Region, Role::Destination};
        case ShowMessage:
            return {Role::Player};
        case ShowFlag:
            // Text fills no operand: it keeps the flag in third place, and the text itself stays
            // in the source rule.
            return {Role::Player, Role::Text, Role::Flag};
        case Win:
        case Lose:
        case ShowGameTime:
        case DisableGroup:
        case SetStorage:
        case SetResources:
        case AddResources:
        case SubtractResources:
        case ClearStorage:
        case TeamWins:
        case TeamLoses:
        case EnemiesWin:
        case EnemiesLose:
            break;
    }
    return {Role::Number};
}

class Compiler {
  public:
    Compiler(const crt::Scenario& file, const TypeRegistry& types, int players, Cell mapSize)
        : registry(types), playerCount(players) {
        // The first of a name counts, so no region of the file can take this one's.
        constexpr std::int32_t beyond = 10000;
        // The margin makes the region hold units beyond the edge of the map: with a width of 128,
        // x runs from -10000 to 10128.
        regions["anywhere"] = {{-beyond, -beyond}, {mapSize.x + beyond, mapSize.z + beyond}};
        for (const crt::Region& region : file.regions)
            regions.try_emplace(lowered(region.name), Area{{region.x1, region.y1}, {region.x2, region.y2}});
    }

    std::vector<Group> groupsOf(const std::vector<crt::RuleGroup>& list) const {
        std::vector<Group> groups;
        for (const crt::RuleGroup& written : list) {
            Group& group = groups.emplace_back();
            for (const crt::Rule& rule : written.conditions) {
                const crt::ConditionCode code{rule.opcode};
                group.conditions.push_back({operandsOf(rule, rolesOf(code)), code});
            }
            for (const crt::Rule& rule : written.actions) {
                const crt::ActionCode code{rule.opcode};
                group.actions.push_back({operandsOf(rule, rolesOf(code)), code, rule});
            }
        }
        return groups;
    }

  private:
    // Fields without a role keep their defaults. The rule must have at least as many arguments as
    // there are roles, which is three at most.
    Operands operandsOf(const crt::Rule& rule, const Roles& roles) const {
        Operands found;
        for (std::size_t i = 0; i < roles.size(); ++i) {
            const std::string& text = rule.args[i];
            if (roles[i] == Role::Number) found.number = leadingInteger(text);
            if (roles[i] == Role::Timer) found.timer = leadingInteger(text);
            if (roles[i] == Role::Player) found.player = playerNamed(text);
            // The first character names the flag, so "B" is 66. The cast keeps characters from 128
            // up positive, and an empty text gives 0 from its closing zero.
            if (roles[i] == Role::Flag) found.flag = static_cast<std::uint8_t>(text.c_str()[0]);
            if (roles[i] == Role::Type) found.type = registry.find(text);
            if (roles[i] == Role::Region) found.area = regionNamed(text);
            if (roles[i] == Role::Destination) found.destination = regionNamed(text);
        }
        return found;
    }

    std::optional<Area> regionNamed(const std::string& name) const {
        const auto found = regions.find(lowered(name));
        return found == regions.end() ? std::nullopt : std::optional(found->second);
    }

    // "Player 3" is 2 and "All players" -1. Any other text gives the first index that names nobody.
    std::int32_t playerNamed(std::string_view text) const {
        if (sameName(text.substr(0, 3), "all")) return -1;
        // Takes the digits at the end: in "Player 3" the last other character is at 6, so the
        // number is read from 7. A text of digits alone is read from its start, as npos + 1 is 0.
        const std::int32_t number = leadingInteger(text.substr(text.find_last_not_of("0123456789") + 1));
        return number >= 1 && number <= playerCount ? number - 1 : playerCount;
    }

    const TypeRegistry& registry;
    int playerCount;
    std::map<std::string, Area> regions;
};

}  // namespace

std::shared_ptr<const ScenarioProgram> compile(const crt::Scenario& file, const TypeRegistry& registry,
                                               int playerCount, Cell mapSize) {
    const Compiler compiler(file, registry, playerCount, mapSize);
    auto program = std::make_shared<ScenarioProgram>();
    // List 0 is common and list 3 goes to own[2]. With ten seats the loop stops after list 10, and
    // lists beyond it are left out.
    for (std::size_t list = 0; list < file.ruleLists.size() && list <= program->own.size(); ++list)
        (list == 0 ? program->common : program->own[list - 1]) = compiler.groupsOf(file.ruleLists[list]);
    return program;
}

}  // namespace vh::sim::scenario
