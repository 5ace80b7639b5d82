/*
 * Draws the map picker's scenario switch with a few lines of small text below it. Both come from
 * the same picker and mods on each call, and a click goes straight back to the picker, so this
 * code keeps no state between frames.
 */
#include "client/lobby/scenario_choice.h"

#include "client/room/lobby_state.h"

namespace vh::client {

namespace {

struct Line {
    std::string text;
    SDL_Color colour;
};

std::vector<Line> explanationOf(const sim::ScenarioInfo& info, ModChoice& mods, bool on) {
    const bool choosable = canChooseScenario(info, mods);
    std::vector<Line> lines;
    if (info.authored && on) lines.push_back({"TEST COPY: ALWAYS ON", faint});
    // This stands above the summary because the scenario can still be chosen while its pack is
    // absent.
    if (choosable && info.status == sim::ScenarioStatus::UnitMissing && !mods.chosenPacksHave(info.detail))
        lines.push_back({"PACK NEEDED: " + info.detail, amber});
    if (choosable || on) {
        for (const sim::ScenarioLine& line : sim::scenarioSummary(info, sim::TextForm::Short))
            lines.push_back({line.text, !on ? dim : line.warning ? amber : plain});
    } else if (info.authored && !info.hasScenario && info.useOnlyCount >= 0) {
        // Nothing is lost by assigning here: the two lines above need `on` or `choosable`, and
        // both are false in this branch.
        lines = {{"TEST COPY: USE ONLY LIST", faint},
                 {sim::scenarioUseOnlyLine(info, sim::TextForm::Short), plain}};
    } else {
        for (const std::string& reason : sim::scenarioReason(info)) lines.push_back({reason, faint});
    }
    return lines;
}

}  // namespace

void drawScenarioChoice(Pen& pen, LobbyState& state, const Rect& area) {
    MapPicker& picker = state.picker;
    const bool choosable = canChooseScenario(picker.scenario(), state.mods);
    const bool on = picker.scenario().isPlayed(picker.usesScenario());
    pen.ui.cycle(area, on ? "MAP SCENARIO: ON" : "MAP SCENARIO: OFF", choosable,
                 [&picker](int) { picker.switchScenario(); });

    const std::vector<Line> lines = explanationOf(picker.scenario(), state.mods, on);
    // Five lines at 14 take 70 units, hardly more than four at 16 with 64.
    const float pitch = lines.size() > 4 ? 14 : 16;
    for (float y = area.bottom() + 6; const Line& line : lines) {
        pen.shortened(line.text, area.x, y, area.w - 2, 1.2F, line.colour);
        y += pitch;
    }
}

}  // namespace vh::client
