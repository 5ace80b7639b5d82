/*
 * Turns the header of a mission into its conditions for victory and defeat. parseConditions walks
 * the table of keys and has conditionOf read the value of each; the table's row says what form the
 * value has, how many numbers it carries and which side it decides. Values that do not fit their
 * form yield no condition. At the end the list is filled up so that the mission can be both won
 * and lost.
 */
#include "base/ascii.h"
#include "base/leading_integer.h"
#include "base/strings.h"
#include "data/text/tdf.h"
#include "sim/scenario/mission_script.h"
#include "sim/types/type_registry.h"

#include <algorithm>
#include <optional>

namespace vh::sim::scenario {
namespace {

using Kind = MissionCondition::Kind;

// What the value of a key holds.
enum class Form {
    Switch,   // Any number but 0.
    Seconds,  // At least 1.
    Line,     // Map units, at least 0.
    Type,     // A type, and perhaps numbers after it.
    // Like Type, but the word ANYTYPE may stand in place of a name.
    TypeOrAnyType,
};

struct Key {
    std::string_view name;
    Kind kind;
    bool victory;
    Form form;
    // How many fields are read into params after the type, if the form has one.
    std::size_t numbers;
};

// Conditions are listed, announced and digested in this order, whichever the file has.
constexpr Key keys[] = {
    {"KillEnemyCommander", Kind::KillEnemyCommander, true, Form::Switch, 0},
    {"DestroyAllUnits", Kind::DestroyAllUnits, true, Form::Switch, 0},
    {"KillAllMobileUnits", Kind::KillAllMobileUnits, true, Form::Switch, 0},
    {"BuildUnitType", Kind::BuildUnitType, true, Form::Type, 0},
    {"CaptureUnitType", Kind::CaptureUnitType, true, Form::Type, 0},
    {"KillAllOfType", Kind::KillAllOfType, true, Form::Type, 0},
    {"KillUnitType", Kind::KillUnitType, true, Form::Type, 1},
    {"MoveUnitToRadius", Kind::MoveUnitToRadius, true, Form::TypeOrAnyType, 3},
    {"UnitTypePassesX", Kind::UnitTypePassesX, true, Form::TypeOrAnyType, 1},
    {"UnitTypePassesZ", Kind::UnitTypePassesZ, true, Form::TypeOrAnyType, 1},
    {"VictoryTimerRunsOut", Kind::VictoryTimerRunsOut, true, Form::Seconds, 1},
    {"CommanderKilled", Kind::CommanderKilled, false, Form::Switch, 0},
    {"AllUnitsKilled", Kind::AllUnitsKilled, false, Form::Switch, 0},
    {"AllUnitsKilledOfType", Kind::AllUnitsKilledOfType, false, Form::Type, 0},
    {"UnitTypeKilled", Kind::UnitTypeKilled, false, Form::Type, 1},
    {"DeathTimerRunsOut", Kind::DeathTimerRunsOut, false, Form::Seconds, 1},
    {"AnyUnitPassesX", Kind::AnyUnitPassesX, false, Form::Line, 1},
    {"AnyUnitPassesZ", Kind::AnyUnitPassesZ, false, Form::Line, 1},
};

// Cuts off the text up to the next comma, and the comma too: "A,5" gives "A" and leaves "5", which
// then gives "5" and leaves nothing. The last field has no comma behind it, so the min keeps the
// cut within the text.
std::string_view takeField(std::string_view& text) {
    const std::string_view field = text.substr(0, text.find(','));
    text.remove_prefix(std::min(text.size(), field.size() + 1));
    return field;
}

std::optional<MissionCondition> conditionOf(const Key& key, std::string_view value,
                                            const TypeRegistry& registry) {
    // An empty value yields nothing in any form; a Switch must also read as other than 0.
    if (value.empty() || (key.form == Form::Switch && leadingInteger(value, Radix::ByPrefix) == 0)) return {};
    MissionCondition condition{.kind = key.kind, .victory = key.victory};
    if (key.form == Form::Type || key.form == Form::TypeOrAnyType) {
        // Taking the name also moves `value` on to the first number, where the loop below
        // continues.
        const std::string_view name = withoutBlanks(takeField(value));
        // The result of the lookup is not tested, so an unknown name does not drop the condition.
        condition.type = registry.find(name);
        condition.anyType = key.form == Form::TypeOrAnyType && sameName(name, "ANYTYPE");
    }
    for (std::size_t i = 0; i < key.numbers; ++i)
        condition.params[i] = leadingInteger(takeField(value), Radix::ByPrefix);
    // Starts at the first number: a KillUnitType value of "A,3" gives a counter of 3.
    condition.counter = condition.params[0];
    if (key.form == Form::Seconds && condition.params[0] < 1) return {};
    if (key.form == Form::Line && condition.params[0] < 0) return {};
    return condition;
}

}  // namespace

std::vector<MissionCondition> parseConditions(const tdf::Node& header, const TypeRegistry& registry) {
    std::vector<MissionCondition> conditions;
    for (const Key& key : keys)
        if (const auto condition = conditionOf(key, header.valueOr(key.name, ""), registry))
            conditions.push_back(*condition);
    // Both tests are true of an empty list, so a header without usable keys gets DestroyAllUnits
    // for victory here and AllUnitsKilled for defeat below.
    if (std::ranges::none_of(conditions, &MissionCondition::victory))
        conditions.push_back({.kind = Kind::DestroyAllUnits, .victory = true});
    if (std::ranges::all_of(conditions, &MissionCondition::victory))
        conditions.push_back({.kind = Kind::AllUnitsKilled, .victory = false});
    return conditions;
}

}  // namespace vh::sim::scenario
