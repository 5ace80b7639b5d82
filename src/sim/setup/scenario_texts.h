#pragma once

#include "sim/setup/scenario_info.h"

#include <string>
#include <vector>

// How the lobby describes a map's scenario.
namespace vh::sim {

enum class TextForm {
    Long,   // For the rules of a room.
    Short,  // For the narrow preview of the map picker.
};

struct ScenarioLine {
    std::string text;
    bool warning = false;
};

// Returns up to two lines that say why the scenario cannot be played, or why that would be no fun.
std::vector<std::string> scenarioReason(const ScenarioInfo& info);
// The short form is empty when everything may be built.
std::string scenarioUseOnlyLine(const ScenarioInfo& info, TextForm form);
// Says what becomes of the commanders, which seats are needed, what may be built and how the match ends.
std::vector<ScenarioLine> scenarioSummary(const ScenarioInfo& info, TextForm form);
// Returns a text such as "1 3 4 6-8 10".
std::string seatList(SeatMask seats);

}  // namespace vh::sim
