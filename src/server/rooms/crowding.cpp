#include "server/rooms/crowding.h"

#include "server/rooms/traffic.h"

#include <algorithm>

namespace vh::srv {

namespace {

constexpr std::size_t mostInside = 256;
// Somebody whose line broke needs a moment in the lobby to take his seat back, so a few more than that may
// come in before anybody has to go.
constexpr std::size_t roomForArrivals = 64;
constexpr Millis justCome = 5s;

bool isInside(const Peer& peer) { return peer.state >= PeerState::Lobby && !peer.hasFailed(); }

// How many connections are inside, and how many of them belong together by account or address.
struct Crowd {
    std::size_t inside = 0;
    std::map<std::string, int> byKey, byHousehold;

    void add(const Peer& peer, int change) {
        const Party party = peer;
        inside += static_cast<std::size_t>(change);
        for (const std::string& key : {party.network, party.account})
            if (!key.empty()) byKey[key] += change;
        if (!party.network.empty()) byHousehold[householdOf(peer.address)] += change;
    }
    // Whoever ranks highest goes first. Among those who share a network it is the largest household, or one
    // of its households could send its neighbours away.
    std::pair<int, int> rank(const Peer& peer) {
        constexpr int family = 8;  // Up to so many make no difference.
        const Party party = peer;
        int most = family;
        for (const std::string& key : {party.network, party.account})
            if (!key.empty()) most = std::max(most, byKey[key]);
        return {most, std::max(family, byHousehold[householdOf(peer.address)])};
    }
};

// Watching costs nobody anything to give up, but a host who watches would take his room with him.
bool isIdle(const Whereabouts& where) {
    return !where.member || (where.member->isWatcher() && !where.room->isHost(*where.member));
}

}  // namespace

void easeCrowding(Peers& peers, Rooms& rooms, Time now) {
    if (peers.all.size() <= mostInside) return;
    Crowd crowd;
    for (const auto& [id, peer] : peers.all)
        if (isInside(peer)) crowd.add(peer, 1);

    while (crowd.inside > mostInside) {
        Peer* first = nullptr;
        std::pair<std::pair<int, int>, PeerId> firstRank;
        forEachPeer(peers, rooms, [&](const Whereabouts& where) {
            Peer& peer = where.peer;
            if (!isInside(peer) || !isIdle(where)) return;
            const std::pair rank(crowd.rank(peer), peer.id);
            if (first && rank < firstRank) return;
            first = &peer;
            firstRank = rank;
        });
        const bool mayWait = crowd.inside <= mostInside + roomForArrivals;
        if (!first || (mayWait && now - first->acceptedAt < justCome)) return;
        crowd.add(*first, -1);
        rejectAndClose(*first, "the server is full -- try again later", "gave way: the server is full");
    }
}

}  // namespace vh::srv
