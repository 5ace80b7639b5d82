#pragma once

#include "client/lobby/pen.h"
#include "client/room/mod_choice.h"

namespace vh::client {

class LobbyState;

// The cosmetic and the game mod packs side by side, each with a check box.
class ModsScreen {
  public:
    ModsScreen(Pen& lobbyPen, LobbyState& lobby) : pen(lobbyPen), state(lobby) {}

    void draw();

  private:
    struct Column {
        hpi::ModKind kind;
        const char* word;
        Field field;
        std::string filter = {};
        int scroll = 0;
    };

    void drawColumn(Column& column, float x);
    void drawList(Column& column, const ModColumn& packs, const Rect& area);
    void drawRow(const Rect& row, const ModColumn::Row& pack, std::function<void()> toggle);

    Pen& pen;
    LobbyState& state;
    Column cosmetic{hpi::ModKind::Cosmetic, "COSMETIC", Field::CosmeticFilter};
    Column game{hpi::ModKind::Game, "GAME", Field::GameFilter};
};

}  // namespace vh::client
