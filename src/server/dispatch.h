#pragma once

#include "server/house.h"

namespace vh::srv {

// Charges one frame to its sender and hands it to its handler. Whatever the frame holds, it can cost only
// this connection.
void dispatch(House& house, Peer& peer, const net::Frame& frame, Time now);

// Reads what has arrived on a connection, as far as its budgets allow, and dispatches the whole frames.
void readAndDispatch(House& house, Peer& peer, Time now);

}  // namespace vh::srv
