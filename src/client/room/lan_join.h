#pragma once

#include "client/room/entrance.h"

namespace vh::client {

// Enters the one game of a server on the LAN without showing its list. A failure ends the session.
class LanJoin {
  public:
    LanJoin(LobbyLinks& shared, Entrance& way, Entrance::As wantedRole, Secret roomPassword)
        : links(shared), entrance(way), role(wantedRole), password(std::move(roomPassword)) {}

    void step();

    // True for a watcher whose game has not begun.
    bool waitsForStart() const { return waiting; }
    const std::string& error() const { return joinError; }

  private:
    void fail(std::string why);

    LobbyLinks& links;
    Entrance& entrance;
    Entrance::As role;
    Secret password;
    std::optional<std::uint64_t> sinceMs;
    bool sent = false, waiting = false;
    std::string joinError;
};

}  // namespace vh::client
