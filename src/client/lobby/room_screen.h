#pragma once

#include "client/lobby/pen.h"

#include <string>

namespace vh::client {

class LobbyState;

// Returns what keeps the match from starting, as far as the seats do not show it.
std::string statusNotice(const LobbyState& state);

// Draws the left-hand side of the room: its name, the seats, the buttons with their notes, and the rules.
void drawRoom(Pen& pen, LobbyState& state);

}  // namespace vh::client
