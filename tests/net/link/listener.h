#pragma once

#include "net/link/conn.h"
#include "platform/poll_set.h"

#include <future>

namespace vh::test {

// A port on the loopback, and the server's side of whatever connects to it.
class Listener {
  public:
    std::uint16_t port() const { return socket.localPort(); }

    platform::Socket accept() const {
        platform::waitFor(socket, platform::Interest::Read,
                          std::chrono::steady_clock::now() + std::chrono::seconds(60));
        return platform::acceptFrom(socket).socket;
    }

    // Accepts while `connect` blocks, and takes the TLS handshake as far as that needs it.
    net::Conn meet(const std::shared_ptr<net::TlsContext>& tls, auto connect) const {
        auto client = std::async(std::launch::async, connect);
        net::Conn conn(accept(), tls);
        conn.maxSendFrame = net::maxFrameDown;
        while (client.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready) conn.flushWrite();
        return conn;
    }

  private:
    std::string error;
    platform::Socket socket = platform::listenOn(0, error, platform::Reach::ThisMachine);
};

}  // namespace vh::test
