#pragma once

#include "platform/socket.h"

#include <optional>

namespace vh::soak {

// One client's line to the server, which can stall or break.
class Relay {
  public:
    explicit Relay(std::uint16_t serverPort);

    std::uint16_t port() const { return listener.localPort(); }
    void pump();

    bool stalled = false;
    std::optional<std::size_t> cutAfter;  // The connection breaks once so many more bytes have passed.

  private:
    std::uint16_t target;
    platform::Socket listener, client, server;
    Bytes up, down;  // read and not yet written

    bool carry(const platform::Socket& from, const platform::Socket& to, Bytes& held);
};

}  // namespace vh::soak
