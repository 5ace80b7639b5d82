#include "client/room/lobby_links.h"

#include "client/view/viewer.h"

#include <algorithm>
#include <cstdio>

namespace vh::client {

bool LobbyLinks::singlePlayer() const { return viewer.singlePlayer; }

bool LobbyLinks::watchesAis() const {
    return singlePlayer() && isHost() && session.lobby.spectator && !seated();
}

int LobbyLinks::seatsOfKind(net::SeatKind kind) const {
    return static_cast<int>(std::ranges::count(room().slots, kind, &net::SlotInfo::kind));
}

void logRoomLine(std::string line) {
    std::ranges::replace_if(
        line, [](unsigned char c) { return c < ' ' || c == 0x7F; }, '?');
    std::fprintf(stderr, "%s\n", line.c_str());
}

}  // namespace vh::client
