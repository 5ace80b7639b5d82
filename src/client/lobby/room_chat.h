#pragma once

#include "client/lobby/pen.h"

#include <deque>

namespace vh::net {
class SessionRoom;
}

namespace vh::client {

// The chat of one room, and the line in which the player adds to it.
class RoomChat {
  public:
    RoomChat(Pen& lobbyPen, net::SessionRoom& sessionRoom) : pen(lobbyPen), lobby(sessionRoom) {}

    // The line for typing lies at the bottom of `area`, whose width must stay the same.
    void draw(const Rect& area);

  private:
    void takeNewLines(float width);
    void drawLog(const Rect& area);
    void send();

    Pen& pen;
    net::SessionRoom& lobby;
    std::uint32_t roomId = 0;
    struct Row {
        std::string text;
        bool isOurs;  // A colour of its own, which no name and no text can imitate.
    };
    std::deque<Row> rows;  // Each line is wrapped once, when it comes.
    int scrolledBack = 0;
    std::string typed;
};

}  // namespace vh::client
