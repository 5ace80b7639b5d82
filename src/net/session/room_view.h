#pragma once

#include "net/wire/room_messages.h"

namespace vh::net {

// The room as this client sees it. Its `gameId` is 0 while there is none.
struct RoomView : RoomState {
    int mySeat = -1;  // -1 while watching, or not known yet
};

struct ChatLine {
    std::string sender, text;
    bool isOurs = false;  // This program says it, and no player.
    bool operator==(const ChatLine&) const = default;
};

}  // namespace vh::net
