#include "server/loop.h"

#include "server/dispatch.h"
#include "server/peers/sign_in.h"
#include "server/rooms/crowding.h"
#include "server/rooms/endings.h"
#include "server/rooms/membership.h"
#include "server/rooms/memory.h"
#include "server/rooms/start.h"
#include "server/rooms/ticks.h"
#include "server/rooms/traffic.h"
#include "server/rooms/transfers.h"
#include "server/rooms/waits.h"

#include <algorithm>

namespace vh::srv {

void turn(House& h, const Ready& ready, Time now) {
    finishValidations(h.uploads, h.rooms, h.peers, now);
    finishStarts(h.rooms, now);
    finishTicks(h.rooms, now);

    if (ready.status) h.status.respond(countStatus(h.rooms, h.peers), now);
    if (ready.listener) admit(h.listener, h.peers, now);
    for (const PeerId id : ready.peers) readAndDispatch(h, h.peers.all.at(id), now);
    if (h.accounts) finishRegistrations(*h.accounts, h.peers, h.options, now);
    if (h.accounts) expire(*h.accounts, now);
    enforceDeadlines(h.peers, h.rooms, now);
    easeCrowding(h.peers, h.rooms, now);
    easeMemory(h.rooms);
    dropFailed(h.peers, h.rooms, now);

    watchSeats(h.rooms, now);
    endGames(h.rooms, h.replays, now);
    closeDueTicks(h.rooms, h.peers.budgets, now);
    feedLateJoiners(h.rooms);
    if (h.options.lan) h.lan.announce(h.rooms, now);

    // A connection that is closed from here on goes in the next turn, which follows at once.
    shedBacklogs(h.peers);
    pumpAndFlush(h.peers, h.rooms);
}

Time nextDeadline(House& h, Time now) {
    const Timeouts& timeouts = h.options.timeouts;
    Time first = now + 1s;
    if (h.options.lan) first = std::min(first, h.lan.nextDue());
    for (const auto& [id, room] : h.rooms.all)
        if (room.game)
            first = std::min({first, nextTickDeadline(room), nextSeatDeadline(room, timeouts),
                              nextEndDeadline(room, timeouts)});
    forEachPeer(h.peers, h.rooms, [&](const Whereabouts& where) {
        first = std::min(first, nextAttention(where, h.peers.budgets, h.options, now));
    });
    return std::max(first, now);
}

Ready Watch::wait(House& h, const platform::Waker& waker, Time now, Micros longest) {
    using platform::Interest;
    sockets.clear();
    const std::size_t woken = sockets.add(waker.handle(), Interest::Read);
    const std::size_t status = sockets.add(h.status.handle(now), Interest::Read);
    const std::size_t listener = sockets.add(h.listener.socket.handle(),
                                             now >= h.listener.restsUntil ? Interest::Read : Interest::None);
    std::vector<std::pair<const Peer*, std::size_t>> watched;
    forEachPeer(h.peers, h.rooms, [&](const Whereabouts& where) {
        const net::Conn& conn = where.peer.conn;
        const bool reads = mayBeRead(where, h.peers.budgets, h.options, now);
        const bool writes = conn.wantWrite() && !where.peer.hasFailed();
        if (reads)
            watched.emplace_back(
                &where.peer, sockets.add(conn.handle(), writes ? Interest::ReadAndWrite : Interest::Read));
        else if (writes) sockets.add(conn.handle(), Interest::Write);
    });

    if (!sockets.wait(longest)) throw std::runtime_error("cannot wait for the connections");
    if (sockets.at(woken).readable) waker.drain();
    Ready ready{sockets.at(listener).readable, sockets.at(status).readable, {}};
    for (const auto& [peer, index] : watched)
        if (sockets.at(index).readable || peer->conn.hasFrame() || peer->conn.bufferedInput())
            ready.peers.push_back(peer->id);
    return ready;
}

}  // namespace vh::srv
