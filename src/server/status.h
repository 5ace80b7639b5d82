#pragma once

#include "platform/socket.h"
#include "server/limits/budgets.h"

#include <string>

// A running server tells programs on its own machine how busy it is: one datagram asks and one answers, on
// the number of the game port.
namespace vh::srv {

struct Peers;
struct Rooms;

struct StatusCounts {
    std::uint32_t runningGames = 0, lobbyGames = 0, connectedClients = 0;

    std::string json() const;
    bool operator==(const StatusCounts&) const = default;
};

StatusCounts countStatus(const Rooms& rooms, const Peers& peers);

class StatusListener {
  public:
    // Throws when the port cannot be had.
    void open(std::uint16_t port);
    std::uint16_t port() const { return socket.localPort(); }

    // None while this second's questions are used up; further ones wait in the socket.
    platform::Waitable handle(Time now) const;
    void respond(const StatusCounts& counts, Time now);

  private:
    platform::Socket socket;
    RateWindow questions;
};

// Asks the server on this port, for at most three seconds. Throws what went wrong.
StatusCounts queryStatus(std::uint16_t port);

}  // namespace vh::srv
