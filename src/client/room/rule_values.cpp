/*
 * Keeps one table that ties a rule to its field in the game options, its permitted values with
 * their words, and the text for a wrong value. Reading, checking, stepping and labelling all go
 * through that table, so a new value for a rule is added in one place. The unit cap is the
 * exception: it has no member pointer, and is read and written directly.
 */
#include "client/room/rule_values.h"

#include "client/room/lobby_links.h"

#include <algorithm>

namespace vh::client {

namespace {

using net::GameOptions;

struct Choice {
    int value;
    const char* word;
};

// The order of the choices is the order in which a host steps through them.
struct Rule {
    std::uint8_t GameOptions::*member;  // The unit cap is too wide for it and has none.
    std::vector<Choice> choices;
    std::string_view fault;
};

const Rule& ruleOf(RoomField field) {
    const auto toggle = [](std::uint8_t GameOptions::*member, const char* off = "OFF",
                           const char* on = "ON") {
        return Rule{member, {{0, off}, {1, on}}, "ON is 1 and OFF is 0"};
    };
    constexpr std::string_view oneOfThree = "a value from 0 to 2";
    // The table is built on the first call and lives on, so the returned reference stays valid. A
    // field without an entry, such as MapScenario, makes at() throw.
    static const std::map<RoomField, Rule> rules{
        {RoomField::DoubleSight, toggle(&GameOptions::doubleSight)},
        {RoomField::UnitCap,
         {nullptr,
          {{250, "250"}, {500, "500"}, {1000, "1000"}, {2000, "2000"}},
          "a unit cap is 250, 500, 1000 or 2000"}},
        {RoomField::CommanderDeath, toggle(&GameOptions::commanderContinues, "GAME ENDS", "CONTINUES")},
        {RoomField::SpeedChange, toggle(&GameOptions::speedUnlock)},
        {RoomField::Fog,
         {&GameOptions::fog,
          {{net::notExplored, "NOT EXPLORED"}, {net::explored, "EXPLORED"}, {net::fullVision, "FULL VISION"}},
          oneOfThree}},
        {RoomField::LineOfSight, toggle(&GameOptions::losTrue, "CIRCULAR", "TRUE")},
        {RoomField::StartLocations,
         {&GameOptions::startMode,
          {{net::fixedStarts, "FIXED"}, {net::randomStarts, "RANDOM"}, {net::startsBySeat, "BY SLOT"}},
          oneOfThree}},
        {RoomField::Pathfinding,
         {&GameOptions::pathfindingMode,
          {{net::PathfindingMode::Retail, "RETAIL"}, {net::PathfindingMode::Rirozo, "RIROZO"}},
          "no such pathfinding mode"}},
        {RoomField::CheatCodes, toggle(&GameOptions::cheatCodes)},
        {RoomField::Spectators, toggle(&GameOptions::allowSpectators)}};
    return rules.at(field);
}

// The place is an index into the choices and not the value itself: a unit cap of 1000 is at place
// 2.
std::optional<int> placeOf(RoomField field, int value) {
    const std::vector<Choice>& choices = ruleOf(field).choices;
    const auto found = std::ranges::find(choices, value, &Choice::value);
    return found != choices.end() ? std::optional<int>(found - choices.begin()) : std::nullopt;
}

// A value that is none of the choices counts as the one that a match would take it for.
int nearestPlace(RoomField field, const GameOptions& options) {
    // An unlisted unit cap counts as 250 and an unlisted fog as full vision. The other rules take
    // their second choice, so a toggle that holds 7 reads as ON.
    const int otherwise = field == RoomField::UnitCap ? 0 : field == RoomField::Fog ? 2 : 1;
    return placeOf(field, ruleNumber(field, options)).value_or(otherwise);
}

}  // namespace

int ruleNumber(RoomField field, const GameOptions& options) {
    // The unit cap must be sorted out first, because its member pointer is null.
    return field == RoomField::UnitCap ? options.unitCap : options.*ruleOf(field).member;
}

// The value is narrowed without a check against the choices. Ask faultOfRule first when it comes
// from outside.
void setRule(GameOptions& options, RoomField field, int value) {
    if (field == RoomField::UnitCap) options.unitCap = static_cast<std::uint16_t>(value);
    else options.*ruleOf(field).member = static_cast<std::uint8_t>(value);
}

std::string_view faultOfRule(RoomField field, int value) {
    return placeOf(field, value) ? std::string_view{} : ruleOf(field).fault;
}

int nextRuleValue(RoomField field, const GameOptions& options, int step) {
    const std::vector<Choice>& choices = ruleOf(field).choices;
    // A unit cap of 750 counts as 250, at place 0, so a step of 1 leads to 500.
    return choices[stepped(nearestPlace(field, options), step, static_cast<int>(choices.size()))].value;
}

GameOptions withHostRules(GameOptions options, const GameOptions& rules) {
    // Options outside hostRules, such as the map's scenario, keep what the caller passed in.
    for (const RoomField field : hostRules) setRule(options, field, ruleNumber(field, rules));
    return options;
}

std::string ruleValue(RoomField field, const GameOptions& options) {
    // The cap shows its real number, so 750 reads "750" although stepping treats it as 250.
    if (field == RoomField::UnitCap) return std::to_string(options.unitCap);
    // This has to come before the lookup below, which would give an unlisted mode the word of
    // another one.
    if (field == RoomField::Pathfinding && !placeOf(field, options.pathfindingMode)) return "UNKNOWN";
    return ruleOf(field).choices[nearestPlace(field, options)].word;
}

std::string ruleLabel(RoomField field, std::string_view value) {
    return std::string(roomFieldCaption(field)).append(": ").append(value);
}

std::vector<std::string> allRuleLabels() {
    // The scenario's row is not in hostRules, so the loop would leave it out.
    std::vector<std::string> labels = {ruleLabel(RoomField::MapScenario, "ON (TEST MAP)")};
    for (const RoomField field : hostRules)
        for (const Choice& choice : ruleOf(field).choices) labels.push_back(ruleLabel(field, choice.word));
    return labels;
}

}  // namespace vh::client
