#include "server/rooms/traffic.h"

#include "base/report.h"
#include "server/rooms/ticks.h"

#include <algorithm>

namespace vh::srv {

namespace {

enum class Overdue : std::uint8_t { MapUpload, ModUpload, Hello, SignIn, Watcher, Loading, Silence };

struct Deadline {
    Time at;
    Overdue what;
};

Deadline silenceDeadline(const Whereabouts& where, const Timeouts& timeouts) {
    const Time heard = where.peer.lastHeard;
    const Member* const member = where.member;
    if (member && member->isWatcher()) return {past(heard, 120s), Overdue::Watcher};
    if (member && where.room->game) {
        // The end of its wait decides about an awaited player.
        if (where.room->game->waits[member->seat].isAwaited()) return {never, Overdue::Silence};
        if (!member->progress.loaded) return {past(heard, timeouts.loading), Overdue::Loading};
    }
    return {past(heard, timeouts.silence), Overdue::Silence};
}

Deadline firstDeadline(const Whereabouts& where, const Timeouts& timeouts) {
    const Peer& peer = where.peer;
    if (peer.onHold) return {never, Overdue::Silence};
    const auto upload = [&](PackageKind kind) {
        return where.member ? deadlineOf(where.member->transfers[kind]).at : never;
    };
    const auto inState = [&](PeerState state, Millis limit) {
        return peer.state == state ? past(peer.acceptedAt, limit) : never;
    };
    return std::ranges::min(
        {Deadline{upload(PackageKind::Map), Overdue::MapUpload},
         Deadline{upload(PackageKind::Mods), Overdue::ModUpload},
         Deadline{inState(PeerState::Hello, 10s), Overdue::Hello},
         Deadline{inState(PeerState::SigningIn, 30s), Overdue::SignIn}, silenceDeadline(where, timeouts)},
        {}, &Deadline::at);
}

std::string reasonFor(Overdue what, const Member* member, const Timeouts& timeouts) {
    const auto upload = [&](PackageKind kind) {
        return formatted("%s upload deadline exceeded: %s", packageTerms[kind].noun,
                         deadlineOf(member->transfers[kind]).reason);
    };
    switch (what) {
        case Overdue::MapUpload:
            return upload(PackageKind::Map);
        case Overdue::ModUpload:
            return upload(PackageKind::Mods);
        case Overdue::Hello:
            return "no Hello within the handshake deadline";
        case Overdue::SignIn:
            return "login deadline exceeded";
        case Overdue::Watcher:
            return "silent past the spectator timeout";
        case Overdue::Loading:
            return formatted("timed out while loading (%lld s)", wholeSeconds(timeouts.loading));
        case Overdue::Silence:
            break;
    }
    return "silent past the player timeout";
}

bool hasMoreToSend(const Whereabouts& where) {
    const Member* const member = where.member;
    return member && (member->transfers.map.isDownloading() || member->transfers.mods.isDownloading() ||
                      awaitsLog(*where.room, *member));
}

}  // namespace

Whereabouts locate(Peer& peer, Rooms& rooms) {
    Room* const room = rooms.find(peer.room);
    return {peer, room, room ? room->member(peer.id) : nullptr};
}

bool isPacedUpload(const Whereabouts& where, const Options& options) {
    const Member* const member = where.member;
    return member && !options.local &&
           (member->transfers.map.isUploading() || member->transfers.mods.isUploading());
}

bool mayBeRead(const Whereabouts& where, const SharedBudgets& budgets, const Options& options, Time now) {
    const Peer& peer = where.peer;
    return !peer.hasFailed() && !peer.onHold && budgets.hasInputLeft(peer, now) &&
           (!isPacedUpload(where, options) || budgets.hasUploadLeft(peer, now));
}

void enforceDeadlines(Peers& peers, Rooms& rooms, Time now) {
    const Timeouts& timeouts = rooms.options.timeouts;
    forEachPeer(peers, rooms, [&](const Whereabouts& where) {
        const Deadline deadline = firstDeadline(where, timeouts);
        if (now >= deadline.at) where.peer.close(reasonFor(deadline.what, where.member, timeouts));
        keepAlive(where.peer, now);
    });
}

void pumpAndFlush(Peers& peers, Rooms& rooms) {
    forEachPeer(peers, rooms, [](const Whereabouts& where) {
        net::Conn& conn = where.peer.conn;
        if (where.peer.hasFailed()) return;
        if (where.member)
            for (const PackageKind kind : packageKinds)
                where.member->transfers[kind].download.pump(conn, packageTerms[kind].chunk);
        if (conn.wantWrite() || conn.lowHeld) conn.flushWrite();
    });
}

Time nextAttention(const Whereabouts& where, const SharedBudgets& budgets, const Options& options, Time now) {
    // Neither the end of a throttle nor an emptied queue of the system shows on the socket.
    constexpr Millis lookAgain = 10ms;
    const Peer& peer = where.peer;
    if (peer.hasFailed()) return peer.onHold ? never : now;
    const bool readable = mayBeRead(where, budgets, options, now);
    if (readable && (peer.conn.hasFrame() || peer.conn.bufferedInput())) return now;
    if (hasMoreToSend(where) && peer.conn.unsent() == 0) return now;
    const Time next = std::min(nextPing(peer), firstDeadline(where, options.timeouts).at);
    return peer.conn.lowHeld || (!readable && !peer.onHold) ? std::min(next, now + lookAgain) : next;
}

}  // namespace vh::srv
