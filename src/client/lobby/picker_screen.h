#pragma once

#include "client/lobby/big_map.h"
#include "client/room/map_list.h"
#include "client/room/map_picker.h"

namespace vh::client {

class LobbyState;

// The panel over the room in which the host chooses a map.
class PickerScreen {
  public:
    PickerScreen(Pen& lobbyPen, LobbyState& lobby, MapPreview& mapPreview, BigMap& fullSize)
        : pen(lobbyPen), state(lobby), preview(mapPreview), bigMap(fullSize) {}

    void draw();
    // Takes Escape, and a double click on a row, which picks it. Says whether it took this event.
    bool input(const SDL_Event& event, CanvasPoint at);

  private:
    bool readMaps();
    void drawTab(MapPicker::Tab tab, const char* label, float x);
    void drawList();
    void drawHeader(MapSort key, const char* label);
    void drawRows();
    void drawRow(const MapInfo& map, const Rect& row);
    void drawScrollBar(ListWindow list);
    void drawPreview(const Rect& area);
    void drawFooter();

    Pen& pen;
    LobbyState& state;
    MapPreview& preview;
    BigMap& bigMap;
    bool readingShown = false;
};

}  // namespace vh::client
