#pragma once

#include "server/peers/peers.h"

#include <functional>

namespace vh::srv {

// Where connections come in.
struct Listener {
    platform::Socket socket;
    std::shared_ptr<net::TlsContext> tls;  // Without one, connections are plain.
    // A server that renews its certificate asks here for each connection, and lets none in while it gets
    // none.
    std::function<std::shared_ptr<net::TlsContext>()> currentTls;
    KeyedBudget acceptsByAddress;
    RateWindow accepts;
    Time restsUntil = {};  // A listener rests while the process has no descriptor for a new connection.
};

// Takes the connections that are waiting, and closes those for which there is no room.
void admit(Listener& listener, Peers& peers, Time now);

// Whether one more connection from this address may come in. To make room it may close one that has not
// signed in, so that strangers who stop on the way to the lobby cannot keep players out.
bool mayEnter(Listener& listener, Peers& peers, const std::string& address, Time now);

}  // namespace vh::srv
