/*
 * Answers questions about the room that need the viewer or a count of seats, and logs lines for
 * the lobby.
 */
#include "client/room/lobby_links.h"

#include "base/report.h"
#include "client/view/viewer.h"

#include <algorithm>

namespace vh::client {

bool LobbyLinks::singlePlayer() const { return viewer.singlePlayer; }

bool LobbyLinks::watchesAis() const {
    return singlePlayer() && isHost() && session.lobby.spectator && !seated();
}

int LobbyLinks::seatsOfKind(net::SeatKind kind) const {
    return static_cast<int>(std::ranges::count(room().slots, kind, &net::SlotInfo::kind));
}

// The fixed format keeps a percent sign in the line from being read as a directive.
void logRoomLine(const std::string& line) { logLine("%s", line.c_str()); }

}  // namespace vh::client
