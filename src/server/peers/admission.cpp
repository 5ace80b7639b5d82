#include "server/peers/admission.h"

#include <algorithm>

namespace vh::srv {

namespace {

constexpr int mostPerTurn = 32;
constexpr std::uint64_t acceptsPerAddress = 32, acceptsPerServer = 128;
constexpr std::size_t mostPeers = 256, mostPerAddress = 64;
// The pool holds the connections that have not reached the lobby yet.
constexpr std::size_t mostInPool = 64, mostInPoolPerAddress = 8;

struct Pool {
    std::vector<Peer*> members;
    std::map<std::string, std::size_t> byNetwork;
};

Pool poolOf(Peers& peers) {
    Pool pool;
    for (auto& [id, peer] : peers.all) {
        if (peer.state >= PeerState::Lobby || peer.hasFailed()) continue;
        pool.members.push_back(&peer);
        ++pool.byNetwork[networkOf(peer.address)];
    }
    return pool;
}

// The oldest connection of the address that holds the most places gives way.
bool makeRoom(Pool& pool) {
    std::erase_if(pool.members, [](const Peer* peer) { return peer->state != PeerState::Hello; });
    if (pool.members.empty()) return false;
    // Members are in the order of their arrival, and the first of equals is taken.
    Peer* const peer = std::ranges::max(
        pool.members, {}, [&](const Peer* member) { return pool.byNetwork[networkOf(member->address)]; });
    peer->close("gave way to a new connection: no Hello while the sign-in pool was full");
    return true;
}

}  // namespace

bool mayEnter(Listener& listener, Peers& peers, const std::string& address, Time now) {
    const std::string network = networkOf(address);
    if (!listener.acceptsByAddress.take(network, now, acceptsPerAddress) ||
        !listener.accepts.take(now, acceptsPerServer))
        return false;

    const auto isNeighbour = [&](const auto& entry) { return networkOf(entry.second.address) == network; };
    const auto neighbours = static_cast<std::size_t>(std::ranges::count_if(peers.all, isNeighbour));
    if (peers.all.size() >= mostPeers || neighbours >= mostPerAddress) return false;

    Pool pool = poolOf(peers);
    if (pool.byNetwork[network] >= mostInPoolPerAddress && !isLoopback(address)) return false;
    return pool.members.size() < mostInPool || makeRoom(pool);
}

void admit(Listener& listener, Peers& peers, Time now) {
    for (int taken = 0; taken < mostPerTurn; ++taken) {
        platform::Accepted caller = platform::acceptFrom(listener.socket);
        if (caller.exhausted) listener.restsUntil = now + 1s;
        if (!caller.socket) return;
        const auto tls = listener.currentTls ? listener.currentTls() : listener.tls;
        if (listener.currentTls && !tls) continue;
        if (mayEnter(listener, peers, caller.address, now))
            addPeer(peers, net::Conn(std::move(caller.socket), tls), std::move(caller.address), now);
    }
}

}  // namespace vh::srv
