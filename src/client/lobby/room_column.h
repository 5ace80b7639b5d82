#pragma once

#include "client/lobby/big_map.h"
#include "client/lobby/room_chat.h"

namespace vh::client {

class LobbyState;

// The right-hand side of the room: its map, its mods and its chat.
class RoomColumn {
  public:
    static constexpr float width = 360, columnLeft = canvasWidth - 20 - width;

    RoomColumn(Pen& lobbyPen, LobbyState& lobby, MapPreview& mapPreview, BigMap& fullSize);

    void draw();

  private:
    Rect previewBox() const;
    // Both return where the next part may begin.
    float drawMap();
    float drawMods(float y);
    void flashWithMap(const Rect& area);

    Pen& pen;
    LobbyState& state;
    MapPreview& preview;
    BigMap& bigMap;
    RoomChat chat;
    PixelSize mapShape{1, 1};  // The box keeps it while the picker has the preview.
};

}  // namespace vh::client
