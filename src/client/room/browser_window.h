#pragma once

#include "client/room/room_opener.h"

namespace vh::client {

// The window over the list of games, in which a player names a new game or gives the password of a locked
// one. It stays open until the server has let the player in, so that a refusal can be shown beside what was
// typed.
class BrowserWindow {
  public:
    enum class Mode { Closed, Create, Join, Watch };

    struct Form {
        Mode mode = Mode::Closed;
        std::uint32_t gameId = 0;
        std::string gameName = {};    // Being typed for a new game; else the name of the locked one.
        bool nameIsSelected = false;  // It was suggested, and the first letter typed replaces it.
        Secret password = {};
        bool showPassword = false;
        bool waiting = false;      // A request has gone out from here.
        std::string message = {};  // Why it has failed.
    };

    BrowserWindow(LobbyLinks& shared, Entrance& way, RoomOpener& roomOpener)
        : links(shared), entrance(way), opener(roomOpener) {}

    Form form;

    bool isOpen() const { return form.mode != Mode::Closed; }
    void openCreateWindow();
    // Asks to enter a listed game, or opens the window if that takes a password.
    void gameClick(std::uint32_t gameId, Entrance::As role);
    // Closes the window and takes its request back.
    void cancel();

    // Returns why the locked game can no longer be entered, or nothing.
    std::string_view gone() const;
    bool busy() const { return form.waiting && entrance.busy(); }
    bool takesTyping() const { return isOpen() && !busy() && gone().empty(); }
    bool ready() const;
    void commit();
    // To be called before typing reaches the name.
    void replaceSelectedName();

    void step();

  private:
    void create();

    LobbyLinks& links;
    Entrance& entrance;
    RoomOpener& opener;
};

}  // namespace vh::client
