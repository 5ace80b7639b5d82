#pragma once

#include "server/limits/options.h"
#include "server/peers/peer.h"

namespace vh::srv {

// Handles the first frame of a connection. Only a client of the same protocol and the same game data gets
// further: to the sign-in, or on an open server straight to the lobby.
void handshake(Peer& peer, const net::Frame& frame, const Options& options, std::uint64_t dataHash);

// Puts the peer in the lobby and tells it so.
void welcome(Peer& peer, const Options& options);

}  // namespace vh::srv
