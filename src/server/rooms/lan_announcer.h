#pragma once

#include "net/link/lan.h"
#include "server/rooms/room.h"

namespace vh::srv {

// Tells the local network once a second about the server's game, so that players find it without an address.
class LanAnnouncer {
  public:
    Time nextDue() const { return due; }
    void announce(const Rooms& rooms, Time now);

    // The first room that waits for players, else the first that can be watched, else nothing.
    std::optional<net::LanAnnounce> announcementOf(const Rooms& rooms);

  private:
    net::LanBeacon beacon;
    std::uint64_t serverId = 0;
    Time due = {};
    // The label of the map that was announced last, and what it was found from.
    std::string labelledMap, labelledPackage, label;

    const std::string& labelOf(const Room& room, const DataSet& data);
};

}  // namespace vh::srv
