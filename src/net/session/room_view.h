#pragma once

#include "net/wire/room.h"

namespace vh::net {

// The room as this client sees it. Its `gameId` is 0 while there is none.
struct RoomView : RoomState {
    int mySeat = -1;  // -1 while watching, or not known yet
};

// One line of the server's list of games.
struct GameInfo {
    std::uint32_t id = 0;
    std::string name, map;
    std::uint8_t players = 0, capacity = 0;
    bool running = false, locked = false;
    std::uint32_t ageSeconds = 0;
    bool watchable = false;  // The host lets others watch.
};

struct ChatLine {
    std::string sender, text;
    bool isOurs = false;  // This program says it, and no player.
    bool operator==(const ChatLine&) const = default;
};

}  // namespace vh::net
