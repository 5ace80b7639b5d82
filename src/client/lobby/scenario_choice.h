#pragma once

#include "client/lobby/pen.h"

namespace vh::client {

class LobbyState;

// Draws the map picker's switch for the scenario into `area`, and under it what the scenario is about or why
// there is none.
void drawScenarioChoice(Pen& pen, LobbyState& state, const Rect& area);

}  // namespace vh::client
