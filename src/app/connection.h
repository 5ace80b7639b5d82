#pragma once

#include "net/link/server_address.h"

#include <functional>
#include <string>

namespace vh {
class WallClock;
}
namespace vh::net {
class MpClient;
}

namespace vh::app {

class LocalServer;

// Takes a session from nothing into a server's lobby. Each step throws a text for the player when it fails,
// or when the program is told to quit.
class Connector {
  public:
    // Is called every few milliseconds of waiting with what is being waited for, to keep the window alive.
    // What it throws ends the waiting at once.
    using Waiting = std::function<void(const std::string& step)>;

    Connector(net::MpClient& session, std::string playerName, WallClock& clock, Waiting waiting);

    // Tries again while the server loads its data.
    void connectLocal(LocalServer& server);
    // An address without a scheme is tried with TLS, and then in the clear unless the server has shown a bad
    // certificate. Whoever breaks the handshake could bring that about, so the second try has no login.
    void connectRemote(const net::ServerAddress& address);
    void awaitWelcome(const std::string& step);

  private:
    bool attempt(const net::ServerAddress& address, const std::string& step);
    void pause(const std::string& step);

    net::MpClient& session;
    std::string name;
    WallClock& clock;
    Waiting waiting;
    std::string fellBackTo;  // The host and port, after TLS was given up.
};

}  // namespace vh::app
