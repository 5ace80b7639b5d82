#pragma once

#include "client/lobby/pen.h"

namespace vh::client {

class LobbyState;

// Draws the left-hand side of the room: its name, the seats, the buttons with their notes, and the rules.
void drawRoom(Pen& pen, LobbyState& state);

}  // namespace vh::client
