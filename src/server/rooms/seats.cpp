/*
 * Changes who sits where: seat edits, moves, removals and a new number of seats. A member's seat
 * number and the room's array of seats have to agree, so a move updates both together. Requests
 * that the sender may not make are dropped without an answer. Changes by the host in the lobby
 * begin a new revision before the room is published, while those of a guest leave the others
 * ready. Setting the capacity neither revises nor publishes; its caller does both.
 */
#include "server/rooms/seats.h"

#include "base/report.h"
#include "data/archives/sides.h"
#include "net/wire/seat_plan.h"
#include "server/rooms/membership.h"
#include "server/rooms/publish.h"

#include <algorithm>
#include <utility>

namespace vh::srv {

namespace {

using net::SeatKind;

// A name that no other computer player of the room has, as long as there is one.
std::string drawAiName(const Room& room, const std::vector<std::string>& names) {
    std::vector<std::string> free = names;
    for (const net::SlotInfo& seat : room.seats)
        if (seat.kind == SeatKind::Ai) std::erase(free, seat.name);
    // When the computer players have used up all names, names repeat. Without any names at all the
    // seat gets an empty one, which also avoids a division by zero.
    if (free.empty()) free = names;
    return free.empty() ? "" : free[randToken() % free.size()];
}

void setKind(const Request& request, int index, SeatKind kind) {
    Room& room = request.room;
    net::SlotInfo& seat = room.seats[index];
    // A seat that keeps its kind also keeps its name, so a computer player is not renamed by every
    // edit of its team or colour. Unknown kinds and seats beyond the capacity are ignored.
    if (kind == seat.kind || kind > SeatKind::Closed || index >= room.capacity) return;
    seat.name = kind == SeatKind::Ai ? drawAiName(room, request.rooms.aiNames) : "";
    seat.kind = kind;
}

void noteChangedPlayers(const Request& request) {
    Room& room = request.room;
    // Revise before logging, since the line shows the new revision. Callers publish after this.
    const int unreadied = revise(room, net::playersChanged);
    logBy(request.from.peer, formatted("game %u: host changed the players (rev %u, %d unreadied)", room.id,
                                       room.revision, unreadied));
}

bool isFree(const Room& room, int seat) {
    return seat < room.capacity && room.seats[seat].kind == SeatKind::Open;
}

void move(Room& room, Member& member, int to) {
    const int from = std::exchange(member.seat, to);
    if (from == noSeat) return occupy(room.seats[to], member.peer);
    // The swap takes side, colour and team along. Moving from 2 to 5 puts the player's entry into
    // seat 5 and what was there into seat 2, which is then vacated. A member who goes to watch has
    // nothing to swap and just leaves its seat empty.
    if (to != noSeat) std::swap(room.seats[from], room.seats[to]);
    vacate(room.seats[from]);
}

}  // namespace

void setSeat(const Request& request) {
    Room& room = request.room;
    net::Reader reader(request.payload);
    const auto wanted = net::read<net::SeatRequest>(reader);
    const int index = wanted.seat;
    const bool byHost = room.isHost(request.from), own = index == request.from.seat;
    // The index is checked before it reaches the array. A guest may edit only its own seat, and a
    // watcher none.
    if (!reader.ok || index >= net::seatCount || !(byHost || own)) return;

    net::SlotInfo& seat = room.seats[index];
    net::SlotInfo before = seat;
    if (byHost) {
        // People come by joining and go by leaving.
        if ((wanted.kind == SeatKind::Human) != (seat.kind == SeatKind::Human)) return;
        setKind(request, index, wanted.kind);
    }
    // Values out of range wrap around and are not refused: a colour equal to seatCount becomes 0.
    seat.side = static_cast<std::uint8_t>(wanted.side % sides::count());
    seat.colour = wanted.colour % net::seatCount;
    seat.team = wanted.team % net::seatCount;
    seat.aiLevel = wanted.aiLevel <= net::AiLevel::RetailHard ? wanted.aiLevel : net::AiLevel::Normal;
    // A guest who got ready for revision 4 while the room is at 5 stays unready, as it has not
    // seen the latest change. The host is exempt. For other seats the host may set the flag of
    // computer players, but not that of another person.
    if (own) seat.ready = wanted.ready && (byHost || wanted.revision == room.revision);
    else if (seat.kind != SeatKind::Human) seat.ready = wanted.ready && seat.kind == SeatKind::Ai;

    // Leaves readiness out of the comparison, so that a host who only gets ready does not unready
    // everybody else.
    before.ready = seat.ready;
    if (byHost && seat != before) noteChangedPlayers(request);
    publish(room);
}

void moveSeat(const Request& request) {
    Room& room = request.room;
    Member& member = request.from;
    if (request.payload.size() != 1 || !room.mission.empty()) return;
    const int from = member.seat, to = request.payload[0] == net::watcherSeat ? noSeat : request.payload[0];
    const bool byHost = room.isHost(member);
    // Once there is a game, seats stay as they are, except that the host of a LAN server may give
    // up its own to watch.
    if (room.game) {
        if (request.rooms.options.lan && byHost && to == noSeat) watchOn(room, member, request.now);
        return;
    }
    // Before the start only the host may watch.
    if (from == to || (to != noSeat && !isFree(room, to)) || (!byHost && (from == noSeat || to == noSeat)))
        return;

    move(room, member, to);
    // Only a move by the host unreadies the others. It comes before sendPlace, whose message
    // carries the revision.
    const int unreadied = byHost ? revise(room, net::playersChanged) : 0;
    sendPlace(room, member);
    publish(room);
    const PeerId id = member.peer.id;
    if (to == noSeat)
        logBy(member.peer, formatted("client %u now watches game %u (rev %u, %d unreadied)", id, room.id,
                                     room.revision, unreadied));
    else if (from == noSeat)
        logBy(member.peer, formatted("client %u takes slot %d in game %u (rev %u, %d unreadied)", id, to,
                                     room.id, room.revision, unreadied));
    else
        logBy(member.peer,
              formatted("client %u moved from slot %d to slot %d in game %u", id, from, to, room.id));
}

void kick(const Request& request) {
    Room& room = request.room;
    if (!room.isHost(request.from) || request.payload.empty()) return;
    const int seat = request.payload[0];
    Member* const member = room.seated(seat);
    // An empty seat in a game that has not played a tick may belong to a player who is being
    // waited for; the host can end the wait.
    if (!member && room.game && room.game->tick() == 0) return giveUpAwaited(room, seat, request.now);
    if (!member || member == &request.from) return;
    // A running match goes on with all its players, but one who never finishes loading would keep it from
    // beginning.
    if (room.game && (room.game->tick() > 0 || member->progress.loaded)) return;
    // Taken before leaveRoom, after which `member` may no longer be used. The connection is still
    // needed for the farewell.
    Peer& peer = member->peer;
    // Long enough for the host to close the seat, and short enough for a friend who was removed by mistake.
    room.door.count(removedKey(peer), request.now, {0, 30s, 30s});
    leaveRoom(request.rooms, room, *member, "kicked", request.now);
    // Without a reason a guest on the LAN takes it for the end of the host's server.
    peer.send(net::Msg::Bye, written(net::Farewell{"the host removed you from the game"}));
    if (!room.game) noteChangedPlayers(request);
    publish(room);
}

Reseating applyCapacity(Room& room, int capacity) {
    const net::SeatPlan plan = net::planCapacity(room.seats, capacity);
    Reseating result{static_cast<int>(plan.removals.size()), {}, capacity != room.capacity};
    // Computer players go first, which makes room for the people who have to move below the new
    // capacity.
    for (const int seat : plan.removals) vacate(room.seats[seat]);
    for (const auto [from, to] : plan.moves) {
        result.moved.push_back(room.seated(from));
        move(room, *result.moved.back(), to);
        // Moved players have to get ready again. This includes the host, whom revise leaves alone.
        room.seats[to].ready = 0;
    }
    // Starts at the smaller capacity to cover both directions. Going from 4 to 6 vacates seats 4
    // and 5 for use and closes those from 6 on; going from 6 to 4 vacates and closes everything
    // from 4 on.
    for (int seat = std::min(capacity, room.capacity); seat < net::seatCount; ++seat) {
        vacate(room.seats[seat]);
        if (seat >= capacity) room.seats[seat].kind = SeatKind::Closed;
    }
    room.capacity = capacity;
    return result;
}

}  // namespace vh::srv
