#pragma once

#include "client/lobby/pen.h"

namespace vh::net {
struct GameInfo;
}

namespace vh::client {

class LobbyState;

// The server's list of games, and the window over it.
class BrowserScreen {
  public:
    BrowserScreen(Pen& lobbyPen, LobbyState& lobby) : pen(lobbyPen), state(lobby) {}

    void draw();
    // Takes the open window's keys and all presses, and says whether it took this event.
    bool windowInput(const SDL_Event& event, CanvasPoint at);

  private:
    void drawGames();
    void drawGame(const net::GameInfo& game, const Rect& row);
    void drawBottomLine();
    void drawWindow();
    void followWindow();
    void drawPasswordRow(float x, float y, std::string_view caption);
    void drawWindowStatus(float x, float y);

    Pen& pen;
    LobbyState& state;
    int scroll = 0;
    bool tookTyping = false;
    Field lastField = Field::None;  // It gets the focus back after a refusal.
};

}  // namespace vh::client
