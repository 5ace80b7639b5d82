#pragma once

#include "server/peers/peer.h"
#include "server/peers/shared_budgets.h"

#include <map>

namespace vh::srv {

// Every connection of the server. A Peer keeps its place in memory until it is dropped.
struct Peers {
    std::map<PeerId, Peer> all;
    PeerId lastId = 0;
    SharedBudgets budgets;
    LogLimiter logLimiter;

    Peer* find(PeerId id);
    const Peer* find(PeerId id) const;
};

// Makes a peer of an open connection, without asking whether there is room for it.
Peer& addPeer(Peers& peers, net::Conn conn, std::string address, Time now);

// Closes the connections that do not take what they are sent, the worst first.
void shedBacklogs(Peers& peers);

// When a peer that has gone quiet is to be pinged, and the ping itself once that time has come.
Time nextPing(const Peer& peer);
void keepAlive(Peer& peer, Time now);

}  // namespace vh::srv
