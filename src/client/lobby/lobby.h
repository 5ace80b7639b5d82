#pragma once

#include "client/lobby/browser_screen.h"
#include "client/lobby/mods_screen.h"
#include "client/lobby/picker_screen.h"
#include "client/lobby/room_column.h"
#include "client/room/lobby_state.h"
#include "ui/widgets/canvas.h"
#include "ui/widgets/press_guard.h"

namespace vh::client {

// What a view shows in place of the world until its match starts: the list of games, the room, and all that
// opens from them. The state of the session chooses the screen.
class Lobby {
  public:
    Lobby(const LobbyState::Parts& parts, Gpu& gpu, const WallClock& wallClock, Widgets::SoundHook playSound);
    ~Lobby();

    LobbyState state;

    // Fills the window.
    void draw(PixelSize window);
    void input(const SDL_Event& event);
    // No thread of the lobby reads the data set when this returns.
    void stopPreviewReaders() {
        bigMap.close();
        state.roller.stop();
    }

  private:
    void drawScreen();
    void drawRoomScreens();
    int fingerprint() const;
    void bigMapInput(const SDL_Event& event, CanvasPoint at);
    bool closesOverlay(const SDL_Event& event);

    const WallClock& clock;
    Pen pen;
    MapPreview preview{pen, state.links, state.roller};
    BigMap bigMap{pen, clock, preview, state.maps};
    BrowserScreen browser{pen, state};
    RoomColumn column{pen, state, preview, bigMap};
    ModsScreen mods{pen, state};
    PickerScreen picker{pen, state, preview, bigMap};
    PressGuard guard;
    CanvasLayout layout;  // Of the frame that was drawn last.
    WindowPoint pointer{-1, -1};
};

}  // namespace vh::client
