#pragma once

#include "client/lobby/pen.h"

namespace vh::client {

class LobbyState;

constexpr float seatRowHeight = 24;

// Draws the room's ten seats downwards from the top of `area`, each with the controls that this client may
// use.
void drawSeatRows(Pen& pen, LobbyState& state, const Rect& area);

}  // namespace vh::client
