#include "server/peers/peers.h"

#include "server/limits/options.h"

#include <algorithm>
#include <utility>

namespace vh::srv {

Peer* Peers::find(PeerId id) { return const_cast<Peer*>(std::as_const(*this).find(id)); }

const Peer* Peers::find(PeerId id) const {
    const auto found = all.find(id);
    return found == all.end() ? nullptr : &found->second;
}

Peer& addPeer(Peers& peers, net::Conn conn, std::string address, Time now) {
    Peer& peer = peers.all[++peers.lastId];
    peer.id = peers.lastId;
    peer.logLimiter = &peers.logLimiter;
    peer.conn = std::move(conn);
    peer.conn.maxSendFrame = net::maxFrameDown;
    peer.address = std::move(address);
    peer.acceptedAt = peer.lastHeard = now;
    return peer;
}

void shedBacklogs(Peers& peers) {
    constexpr std::uint64_t mostOfOne = 4 * mib, mostOfAll = 64 * mib;
    const auto backlog = [](const Peer& peer) { return peer.hasFailed() ? 0 : peer.conn.unsent(); };
    std::uint64_t sum = 0;
    for (auto& [id, peer] : peers.all) {
        if (backlog(peer) > mostOfOne) peer.close("send backlog exceeded");
        sum += backlog(peer);
    }
    while (sum > mostOfAll) {
        Peer& worst = std::ranges::max_element(peers.all, {}, [&](const auto& entry) {
                          return std::pair(backlog(entry.second), entry.first);
                      })->second;
        sum -= backlog(worst);
        worst.close("server send backlog exceeded");
    }
}

Time nextPing(const Peer& peer) {
    if (peer.state == PeerState::Hello || peer.hasFailed()) return never;
    // A peer on hold gets no answers, and must still hear that the server is there.
    return peer.onHold ? peer.lastPing + 1s : past(std::max(peer.lastHeard, peer.lastPing), 5s);
}

void keepAlive(Peer& peer, Time now) {
    if (now < nextPing(peer)) return;
    peer.send(net::Msg::Ping);
    peer.lastPing = now;
}

}  // namespace vh::srv
