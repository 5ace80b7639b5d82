#pragma once

#include "sim/scenario/census.h"
#include "sim/scenario/program.h"
#include "sim/world/scenario_state.h"

// One pass over the rules of a scenario. Whatever an action does, the very next rule sees.
namespace vh::sim::scenario {

struct Evaluation {
    World& world;
    ScenarioScript& script;
    Census census;
    bool atStart = false;

    int playerCount() const { return static_cast<int>(script.players.size()); }
    ScenarioPlayer& stateOf(int player) { return script.players[static_cast<std::size_t>(player)]; }
    // True when the player takes part and has not been defeated.
    bool inPlay(int player) const;
};

// RandomPercent draws a number, so it matters which conditions are asked and in which order.
bool holds(Evaluation& now, int player, const Condition& condition);
// `group` is the number of the player's group that has fired.
void runAction(Evaluation& now, int player, std::size_t group, const Action& action);

}  // namespace vh::sim::scenario
