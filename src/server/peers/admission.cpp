#include "server/peers/admission.h"

#include <algorithm>

namespace vh::srv {

namespace {

constexpr int mostPerTurn = 32;
constexpr std::uint64_t acceptsPerAddress = 32, acceptsPerServer = 128;
// The pool holds the connections that have not reached the lobby yet. A whole class may come at once, behind
// one address.
constexpr std::size_t mostInPool = 64, mostInPoolPerAddress = 32;

struct Pool {
    std::vector<Peer*> members;
    std::map<std::string, std::size_t> byNetwork, byHousehold;
};

Pool poolOf(Peers& peers) {
    Pool pool;
    for (auto& [id, peer] : peers.all) {
        if (peer.state >= PeerState::Lobby || peer.hasFailed()) continue;
        pool.members.push_back(&peer);
        ++pool.byNetwork[networkOf(peer.address)];
        ++pool.byHousehold[householdOf(peer.address)];
    }
    return pool;
}

// A client speaks first, and at once.
bool isSilent(const Peer& peer, Time now) { return !peer.hasSpoken && now - peer.acceptedAt > 1s; }

// The first of these connections that has stopped on its way, if there is one: it is silent, or has not
// signed in for long. A client is through in a second or two.
template <class Filter>
Peer* firstStuck(const Pool& pool, Time now, Filter counts) {
    constexpr Millis longEnough = 5s;
    for (const bool silent : {true, false})
        for (Peer* const peer : pool.members)
            if (counts(*peer) && (silent ? isSilent(*peer, now) : now - peer->acceptedAt > longEnough))
                return peer;
    return nullptr;
}

// Whoever is stuck gives way, or else the oldest connection of the address that holds the most places. The
// other order would cost a class its places when as many strangers come from an address each.
void makeRoom(Pool& pool, Time now) {
    if (Peer* const stuck = firstStuck(pool, now, [](const Peer&) { return true; }))
        return stuck->close("gave way to a new connection: it has stopped on its way");
    // Members are in the order of their arrival, and the first of equals is taken.
    Peer* const peer = std::ranges::max(pool.members, {}, [&](const Peer* member) {
        return std::pair(pool.byNetwork[networkOf(member->address)],
                         pool.byHousehold[householdOf(member->address)]);
    });
    peer->close("gave way to a new connection: not signed in while the sign-in pool was full");
}

// Makes room among the connections of one address, so that one person cannot keep out the others behind it.
bool makeRoomBeside(const Pool& pool, const std::string& household, Time now) {
    Peer* const stuck =
        firstStuck(pool, now, [&](const Peer& peer) { return householdOf(peer.address) == household; });
    if (stuck) stuck->close("gave way to a new connection from its address: it has stopped on its way");
    return stuck != nullptr;
}

}  // namespace

bool mayEnter(Listener& listener, Peers& peers, const std::string& address, Time now) {
    // Four addresses that call without end would be all that the server hears. So it hears as many again that
    // call for the first time in this second.
    const bool isFirst = hasRoomAt(listener.acceptsByAddress, address, now, 1, 1);
    if (!takeAt(listener.acceptsByAddress, address, now, acceptsPerAddress) ||
        !listener.accepts.take(now, isFirst ? 2 * acceptsPerServer : acceptsPerServer))
        return false;

    Pool pool = poolOf(peers);
    const std::string household = householdOf(address);
    if (pool.byHousehold[household] >= mostInPoolPerAddress && !isLoopback(address))
        return makeRoomBeside(pool, household, now);
    if (pool.members.size() >= mostInPool) makeRoom(pool, now);
    return true;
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
