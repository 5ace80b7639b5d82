#pragma once

// The lobby's screens that only say one thing.
namespace vh::client {

class LobbyState;
class Pen;

void drawConnecting(Pen& pen);
void drawClosed(Pen& pen, LobbyState& state);
void drawLanJoin(Pen& pen, LobbyState& state);
// Shown on a server of one's own until its room stands.
void drawRoomOpening(Pen& pen, LobbyState& state);
void drawLanLeavePrompt(Pen& pen, LobbyState& state);

}  // namespace vh::client
