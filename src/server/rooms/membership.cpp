#include "server/rooms/membership.h"

#include "base/ascii.h"
#include "base/report.h"
#include "server/rooms/publish.h"
#include "server/rooms/waits.h"

#include <algorithm>

namespace vh::srv {

namespace {

// The server of a LAN game runs on the host's machine and ends with the host's part in it.
void closeForEverybody(Room& room) {
    for (Member& member : room.members)
        rejectAndClose(member.peer, "the host closed the game", "host closed the game");
    logLine("game %u closed by its host (%zu others)", room.id, room.members.size());
}

// False when the room cannot go on.
bool passHostInLobby(Room& room, const Options& options, const Peer& former, bool hostWatched) {
    for (int seat = 0; seat < net::seatCount; ++seat) {
        const Member* const heir = room.seated(seat);
        if (!heir) continue;
        if (options.lan) break;
        room.host = heir->peer.id;
        room.party = heir->peer;
        return true;
    }
    const bool isEmpty = hostWatched && room.members.empty();
    if (!isEmpty && options.lan) closeForEverybody(room);
    else logBy(former, formatted("game %u dissolved%s", room.id, isEmpty ? " (nobody left in it)" : ""));
    return false;
}

// A player who is there comes before one who is still awaited.
int heirOfRunningGame(Room& room) {
    int awaited = noSeat;
    for (int seat = 0; seat < net::seatCount; ++seat) {
        if (!room.isInPlay(seat)) continue;
        const Member* const member = room.seated(seat);
        if (member && !member->peer.hasFailed()) return seat;
        if (!member && awaited == noSeat && room.game->waits[seat].isAwaited()) awaited = seat;
    }
    return awaited;
}

void giveUpSeat(Room& room, int seat, Time now) {
    if (!room.game) return vacate(room.seats[seat]);
    room.seats[seat].kind = net::SeatKind::Closed;
    room.game->events.push_back({net::EventKind::Left, static_cast<std::uint8_t>(seat)});
    room.game->waits[seat].endHold(now);
    endWait(room, seat, now);
}

void awaitReturn(Room& room, Member& member, Time now) {
    const int seat = member.seat;
    const Time silentSince = room.game->tick() > 0 && member.progress.loaded ? member.peer.lastHeard : now;
    if (room.isHost(member)) room.host = 0;
    release(room, member);
    beginWait(room, seat, "disconnected", silentSince, now);
    broadcastSeatEvent(room, seat, net::SeatEvent::Disconnected);
}

void drop(Peer& peer, Rooms& rooms, Time now) {
    const std::string reason = peer.closeReason.empty() ? peer.conn.error : peer.closeReason;
    if (Room* const room = rooms.find(peer.room)) {
        Member& member = *room->member(peer.id);
        if (room->isInPlay(member.seat)) awaitReturn(*room, member, now);
        else leaveRoom(rooms, *room, member, reason, now);
    }
    peer.conn.flushWrite();  // The last message usually says why.
    logBy(peer, formatted("client %u dropped (%s)", peer.id, reason.c_str()));
}

}  // namespace

Member& enter(Room& room, Peer& peer, int seat) {
    Member& member = room.members.emplace_back(peer, seat);
    peer.state = PeerState::InRoom;
    peer.room = room.id;
    return member;
}

void release(Room& room, Member& member) {
    Peer& peer = member.peer;
    peer.state = PeerState::Lobby;
    peer.room = 0;
    peer.usage.droppedCommands = 0;
    room.members.remove_if([&](const Member& one) { return &one.peer == &peer; });
}

void releaseAll(Room& room) {
    while (!room.members.empty()) release(room, room.members.front());
}

void unseat(Room& room, Member& member, const char* reason) {
    Peer& peer = member.peer;
    release(room, member);
    peer.send(net::Msg::Bye, written(net::Farewell{reason}));
    peer.close(reason);
}

void occupy(net::SlotInfo& seat, const Peer& peer) {
    seat.kind = net::SeatKind::Human;
    seat.name = peer.name;
    seat.ready = 0;
}

void vacate(net::SlotInfo& seat) {
    seat.kind = net::SeatKind::Open;
    seat.name.clear();
    seat.ready = 0;
}

void leaveRoom(Rooms& rooms, Room& room, Member& member, const std::string& reason, Time now) {
    const Peer& peer = member.peer;
    const int seat = member.seat;
    const bool wasHost = room.isHost(member), watched = member.isWatcher();
    release(room, member);
    if (watched)
        logBy(peer, formatted("client %u stopped spectating game %u (%s)", peer.id, room.id, reason.c_str()));
    else giveUpSeat(room, seat, now);

    if (wasHost && room.game) passHost(room, rooms.options, now);
    else if (room.game) passShare(room);
    if (wasHost && !room.game && !passHostInLobby(room, rooms.options, peer, watched)) {
        releaseAll(room);
        rooms.all.erase(RoomId{room.id});
        return;
    }
    if (wasHost || !watched) publish(room);
    if (!watched) logBy(peer, formatted("client %u left game %u (%s)", peer.id, room.id, reason.c_str()));
}

// A guest shares his address with others, whom nobody has removed.
std::string removedKey(const Peer& peer) {
    return "removed " + budgetKey(peer) + (peer.account.empty() ? " " + lowered(peer.ownName) : "");
}

void watchOn(Room& room, Member& member, Time now) {
    if (member.isWatcher()) return;
    const int seat = std::exchange(member.seat, noSeat);
    member.inbox = {};
    room.game->hostSeat = noSeat;
    giveUpSeat(room, seat, now);
    publish(room);
    logBy(member.peer,
          formatted("client %u gives up slot %d and watches game %u", member.peer.id, seat, room.id));
}

void giveUpAwaited(Room& room, int seat, Time now) {
    if (seat >= net::seatCount || !room.game->waits[seat].isAwaited()) return;
    giveUpSeat(room, seat, now);
    passShare(room);
    publish(room);
}

void leaveGame(const Request& request) {
    leaveRoom(request.rooms, request.room, request.from, "left", request.now);
}

void passShare(Room& room) {
    const auto isPayer = [&](const Member& member) { return sameParty(member.peer, room.party); };
    if (room.members.empty() || std::ranges::any_of(room.members, isPayer)) return;
    const Member* heir = room.member(room.host);
    for (int seat = 0; !heir && seat < net::seatCount; ++seat) heir = room.seated(seat);
    room.party = heir ? heir->peer : room.members.front().peer;
}

void passHost(Room& room, const Options& options, Time now) {
    Game& game = *room.game;
    game.hostSeat = options.lan ? noSeat : heirOfRunningGame(room);
    const Member* const heir = game.hostSeat == noSeat ? nullptr : room.seated(game.hostSeat);
    room.host = heir ? heir->peer.id : 0;
    if (options.lan) return closeForEverybody(room);

    passShare(room);
    endPause(room, now);
    if (game.hostSeat == noSeat) return logLine("game %u: nobody is left to hold the host's powers", room.id);
    logLine("game %u: the host's powers pass to slot %d (client %u%s)", room.id, game.hostSeat, room.host,
            heir ? "" : ": away, until it reconnects");
}

void dropFailed(Peers& peers, Rooms& rooms, Time now) {
    for (auto entry = peers.all.begin(); entry != peers.all.end();) {
        Peer& peer = entry->second;
        const bool goes = peer.hasFailed() && !peer.onHold;
        if (goes) drop(peer, rooms, now);
        entry = goes ? peers.all.erase(entry) : std::next(entry);
    }
}

}  // namespace vh::srv
