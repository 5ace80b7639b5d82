/*
 * Turns the rules that a host asks for into rules that a room can have. Odd or conflicting rules
 * are corrected without a word, while bad names and passwords get a refusal text. New rooms and
 * later changes both bring the values into range first, but a change to a mission room keeps
 * nearly all of the present rules and returns early. The comparison of old and new rules decides
 * whether the players have to get ready again.
 */
#include "server/rooms/rules.h"

#include "base/ascii.h"
#include "base/report.h"
#include "data/generator/map_id.h"
#include "server/game/pacer.h"

#include <algorithm>

namespace vh::srv {

namespace {

using Rules = net::GameOptions;

void bringIntoRange(Rules& rules) {
    // An unknown cap becomes the highest: 700 turns into 2000.
    if (rules.unitCap != 250 && rules.unitCap != 500 && rules.unitCap != 1000) rules.unitCap = 2000;
    for (const auto onOrOff : {&Rules::commanderContinues, &Rules::doubleSight, &Rules::allowSpectators,
                               &Rules::losTrue, &Rules::cheatCodes, &Rules::gameMods, &Rules::mapScenario})
        rules.*onOrOff = rules.*onOrOff != 0;
    rules.stress = std::min<std::uint8_t>(rules.stress, 2);
    rules.fog = std::min<std::uint8_t>(rules.fog, 2);
    rules.startMode = validStartMode(rules.startMode);
    rules.speed = validSpeed(rules.speed);
}

void settleConflicts(Rules& rules, const Options& server) {
    if (rules.benchmark) rules.gameMods = 0;
    // This comes before the scenario forces fixed starts. A stress game that asks for a scenario
    // thus loses the scenario and keeps the start mode it asked for.
    if (isLoadTest(rules)) rules.mapScenario = 0;
    if (rules.mapScenario) rules.startMode = net::fixedStarts;  // A scenario places the players itself.
    if (server.isPrivate() && !server.lan) rules.speedUnlock = 1;
}

bool isPlain(std::string_view text, std::size_t longest) {
    // An empty text passes, which suits a password; faultOfName rules it out for itself.
    return text.size() <= longest && std::ranges::all_of(text, isPrintable);
}

}  // namespace

bool isLoadTest(const Rules& rules) { return rules.stress || rules.benchmark; }

std::uint8_t validSpeed(std::uint8_t asked) { return std::clamp<std::uint8_t>(asked, 1, speedUnlimited); }

std::uint8_t validStartMode(std::uint8_t asked) {
    return asked == net::fixedStarts || asked == net::startsBySeat ? asked : net::randomStarts;
}

Rules rulesForNewRoom(Rules asked, const std::string& map, const std::string& mission,
                      const Options& server) {
    // This must come before the range check, which would turn 0 into the slowest speed, 1, and not
    // into the default.
    if (asked.speed == 0) asked.speed = Rules().speed;
    bringIntoRange(asked);
    if (mapgen::isGeneratedMapId(map)) asked.mapScenario = 0;
    if (!mission.empty()) {
        // A mission settles these rules itself, whatever the host asked for.
        asked.gameMods = asked.pathfindingMode = asked.doubleSight = asked.cheatCodes = asked.mapScenario = 0;
        asked.losTrue = asked.speedUnlock = 1;
    }
    settleConflicts(asked, server);
    return asked;
}

Rules changedRules(Rules asked, const Rules& present, const std::string& mission, const Options& server) {
    bringIntoRange(asked);
    if (!mission.empty()) {
        // In a mission the host can change only the speed and whether others may watch. Both come
        // from `asked` after it was brought into range.
        Rules kept = present;
        kept.speed = asked.speed;
        kept.allowSpectators = asked.allowSpectators;
        return kept;
    }
    // settleConflicts may still clear it: if the host turns stress on in a scenario room, the
    // scenario goes off.
    asked.mapScenario = present.mapScenario;  // It changes only together with the map.
    if (present.benchmark) {
        // A benchmark room keeps its unit cap, even when the request turns the benchmark off.
        asked.unitCap = present.unitCap;
        asked.gameMods = 0;
    }
    settleConflicts(asked, server);
    return asked;
}

std::string optionsChanged(const Rules& before, const Rules& after) {
    std::string words;
    // Adds a word for each rule that differs, so changes to fog and los give "fog los". Speed is
    // left out below on purpose of the result: a change of speed alone gives an empty text, and
    // setGameOptions then leaves everybody ready.
    const auto note = [&](const char* word, auto rule) {
        if (before.*rule != after.*rule) words.append(words.empty() ? "" : " ").append(word);
    };
    note("forfeit", &Rules::forfeit);
    note("mods", &Rules::gameMods);
    note("speedunlock", &Rules::speedUnlock);
    note("cap", &Rules::unitCap);
    note("commander", &Rules::commanderContinues);
    note("stress", &Rules::stress);
    note("starts", &Rules::startMode);
    note("fog", &Rules::fog);
    note("los", &Rules::losTrue);
    note("path", &Rules::pathfindingMode);
    note("sight", &Rules::doubleSight);
    note("benchmark", &Rules::benchmark);
    note("spectators", &Rules::allowSpectators);
    note("scenario", &Rules::mapScenario);
    note("codes", &Rules::cheatCodes);
    return words;
}

std::string describeRules(const Rules& rules) {
    return formatted(
        "sight=%d fog=%d los=%d starts=%d cap=%d path=%d codes=%d scenario=%d spectators=%d mods=%d",
        rules.doubleSight, rules.fog, rules.losTrue, rules.startMode, rules.unitCap, rules.pathfindingMode,
        rules.cheatCodes, rules.mapScenario, rules.allowSpectators, rules.gameMods);
}

std::string faultOfName(std::string_view name) {
    if (!name.empty() && isPlain(name, net::longestRoomName)) return {};
    return formatted("the game name must be 1 to %zu plain characters", net::longestRoomName);
}

std::string faultOfPassword(std::string_view password) {
    constexpr std::size_t longest = 128;
    // An empty password is valid and means that the room has none.
    if (isPlain(password, longest)) return {};
    return formatted("the password must be at most %zu plain characters", longest);
}

}  // namespace vh::srv
