#include "sim/setup/scenario_texts.h"

#include "base/strings.h"

#include <bit>

namespace vh::sim {
namespace {

constexpr std::size_t longestShortLine = 26;

std::string placementLine(const ScenarioInfo& info, TextForm form) {
    if (info.placedUnits <= 0)
        return form == TextForm::Long ? "RULES ONLY: EVERYONE KEEPS A COMMANDER"
                                      : "RULES ONLY: COMMANDER KEPT";
    if (form == TextForm::Long) return "PLACED UNITS REPLACE COMMANDERS";
    if (info.unitSeats == 0) return "NEUTRAL UNITS ONLY";
    const std::string opening = "UNITS PLACED FOR ", listed = opening + seatList(info.unitSeats);
    if (listed.size() <= longestShortLine) return listed;
    return opening + std::to_string(std::popcount(info.unitSeats)) + " SEATS";
}

ScenarioLine endingLine(const ScenarioInfo& info, TextForm form) {
    const bool isLong = form == TextForm::Long;
    if (info.victoryRules) return {isLong ? "ENDS ONLY BY THE SCENARIO'S RULES" : "ENDS BY SCENARIO RULES"};
    return {.text = isLong ? "NO VICTORY RULES: IT NEVER ENDS BY ITSELF" : "NO VICTORY RULES: ENDLESS",
            .warning = true};
}

}  // namespace

std::vector<std::string> scenarioReason(const ScenarioInfo& info) {
    const std::string detail = raised(info.detail).substr(0, longestShortLine);
    switch (info.status) {
        case ScenarioStatus::Playable:
            if (info.placedUnits == 0 || (info.armySeats & 1)) return {};
            return {"PLAYER 1 GETS NO ARMY",
                    info.unitSeats & 1 ? "(NO FIGHTER OR BUILDER)" : "(NO UNITS PLACED FOR IT)"};
        case ScenarioStatus::NoScenario:
            return {"THIS MAP HAS NO SCENARIO"};
        case ScenarioStatus::LeftoverRules:
            return {"THIS MAP HAS NO SCENARIO", "(UNUSED LEFTOVER RULES)"};
        case ScenarioStatus::FileMissing:
            return {"SCENARIO FILE IS MISSING"};
        case ScenarioStatus::FileDamaged:
            return {"SCENARIO FILE IS DAMAGED"};
        case ScenarioStatus::Empty:
            return {"SCENARIO IS EMPTY"};
        case ScenarioStatus::OwnerInvalid:
            return {"SCENARIO OWNER IS INVALID"};
        case ScenarioStatus::UseOnlyBroken:
            return {"USE ONLY LIST IS BROKEN", detail};
        case ScenarioStatus::UnitMissing:
            return {"NEEDS A UNIT NOT INSTALLED", detail};
    }
    return {};
}

std::string scenarioUseOnlyLine(const ScenarioInfo& info, TextForm form) {
    const bool isLong = form == TextForm::Long;
    if (info.useOnlyCount < 0) return isLong ? "ALL UNIT TYPES CAN BE BUILT" : "";
    if (info.useOnlyCount == 0) return isLong ? "NO UNIT TYPE CAN BE BUILT" : "NOTHING CAN BE BUILT";
    const std::string types =
        std::to_string(info.useOnlyCount) + (info.useOnlyCount == 1 ? " UNIT TYPE" : " UNIT TYPES");
    return isLong ? "ONLY " + types + " CAN BE BUILT" : "BUILDS " + types;
}

std::vector<ScenarioLine> scenarioSummary(const ScenarioInfo& info, TextForm form) {
    std::vector<ScenarioLine> lines = {
        {placementLine(info, form)},
        {info.neededSeats() != 0 ? "NEEDS SEATS " + seatList(info.neededSeats()) : "NEEDS NO SEATS"}};
    if (std::string useOnly = scenarioUseOnlyLine(info, form); !useOnly.empty())
        lines.push_back({std::move(useOnly)});
    lines.push_back(endingLine(info, form));
    return lines;
}

std::string seatList(SeatMask seats) {
    std::string text;
    for (unsigned left = seats & allSeats; left != 0;) {
        const int first = std::countr_zero(left), run = std::countr_one(left >> first);
        const int taken = run >= 3 ? run : 1;
        if (!text.empty()) text += ' ';
        text += std::to_string(first + 1);
        if (taken > 1) text += '-' + std::to_string(first + taken);
        left &= ~0U << (first + taken);
    }
    return text;
}

}  // namespace vh::sim
