#include "server/rooms/lobby.h"

#include "base/ascii.h"
#include "base/report.h"
#include "data/generator/map_id.h"
#include "server/rooms/membership.h"
#include "server/rooms/publish.h"
#include "server/rooms/rules.h"
#include "server/rooms/waits.h"

#include <algorithm>

namespace vh::srv {

namespace {

using net::SeatKind;

std::string defaultName(std::string creator) {
    std::erase_if(creator, [](char c) { return !isPrintable(c); });
    return ((creator.empty() ? "Player" : creator) + "'s Game").substr(0, net::longestRoomName);
}

Room& openRoom(Rooms& rooms, const net::NewRoom& asked, const Peer& creator, Time now) {
    const std::uint32_t seed =
        rooms.options.seed ? *rooms.options.seed : static_cast<std::uint32_t>(randToken());
    Room& room = rooms.all[++rooms.lastId];
    room.id = rooms.lastId;
    room.name = asked.name.empty() ? defaultName(creator.name) : asked.name;
    room.password = asked.password;
    room.map = asked.map;
    room.mission = asked.mission;
    room.options = rulesForNewRoom(asked.options, asked.map, asked.mission, rooms.options);
    room.unlisted = asked.unlisted;
    room.createdAt = now;
    room.seed = seed;
    room.host = creator.id;
    room.party = creator;
    if (asked.seats >= 2 && asked.seats <= net::seatCount) room.capacity = asked.seats;
    for (std::uint8_t i = 0; i < net::seatCount; ++i) {
        room.seats[i].colour = room.seats[i].team = i;
        room.seats[i].kind = i < room.capacity ? SeatKind::Open : SeatKind::Closed;
    }
    return room;
}

// Two guests may come with one name, and the others have to tell them apart.
void nameApart(const Room& room, Peer& peer) {
    const auto isTaken = [&](const std::string& name) {
        const auto hasIt = [&](const std::string& other) { return sameName(other, name); };
        return std::ranges::any_of(room.seats, hasIt, &net::SlotInfo::name) ||
               std::ranges::any_of(room.members, [&](const Member& other) { return hasIt(other.peer.name); });
    };
    const std::string wanted = peer.name;
    for (int copy = 2; isTaken(peer.name); ++copy) peer.name = formatted("%.28s %d", wanted.c_str(), copy);
}

void joinAt(Room& room, Peer& peer, int seat) {
    nameApart(room, peer);
    if (seat != noSeat) occupy(room.seats[seat], peer);
    sendPlace(room, enter(room, peer, seat));
    publish(room);
}

// Returns the refusal, or nothing. Whoever guesses on finds it dear and ever slower, and a friend who has
// mistyped it may try again at once.
std::string whyNoEntry(const LobbyRequest& request, Room& room, const std::string& password) {
    constexpr Throttle::Policy guesses = {3, 1s, 30s};
    Peer& peer = request.from;
    const std::string key = budgetKey(peer);
    if (room.password.empty()) return {};
    if (const Micros wait = room.door.lockedFor(key, request.now); wait > Micros())
        return formatted("too many wrong passwords -- try again in %llds", secondsBegun(wait));
    if (room.password == password) {
        room.door.forget(key);
        return {};
    }
    room.door.expire(request.now);
    room.door.count(key, request.now, guesses);
    request.budgets.takeRequest(peer, SharedBudgets::dearestRequest, request.now);
    logBy(peer,
          formatted("game %u: client %u (%s) gave a wrong password", room.id, peer.id, peer.address.c_str()));
    return "wrong password";
}

int seatOfToken(const Room& room, std::uint64_t token) {
    for (int seat = 0; seat < net::seatCount; ++seat)
        if (room.seats[seat].kind == SeatKind::Human && room.game->tokens[seat].matches(token)) return seat;
    return noSeat;
}

const char* whyNoSeat(const Game& game, std::uint64_t token) {
    const auto isLost = [&](const ResumeToken& lost) { return lost.matches(token); };
    return std::ranges::any_of(game.lostTokens, isLost) ? "the wait ran out: an AI took over your seat"
                                                        : "invalid or expired resume token";
}

// A returning player still has its World and the room's packages.
Member& reseat(Room& room, Peer& peer, int seat, std::uint32_t fromTick) {
    if (Member* const former = room.seated(seat)) unseat(room, *former, "replaced by a reconnect");
    peer.name = room.seats[seat].name;
    Member& member = enter(room, peer, seat);
    for (const PackageKind kind : packageKinds)
        member.transfers[kind].offered = member.transfers[kind].verified = true;
    member.progress.loaded = true;
    member.progress.simulated = member.progress.received = std::max(fromTick, 1U) - 1;
    if (fromTick < room.game->tick()) member.nextLogTick = fromTick;
    return member;
}

void grantSeat(Game& game, Member& member, std::uint64_t usedToken, std::uint32_t fromTick) {
    const std::uint64_t token = randToken();
    game.tokens[member.seat].renew(token, usedToken);
    member.peer.send(net::Msg::ResumeGrant,
                     written(net::ResumeGrant{member.seatOnWire(), token, fromTick, game.tick()}));
}

void welcomeBack(Room& room, Member& member, Time now) {
    const Game& game = *room.game;
    if (member.seat == game.hostSeat) {
        room.host = member.peer.id;
        publish(room);
    } else {
        sendRoomState(room, member);
    }
    if (game.paused) member.peer.send(net::Msg::Paused, pauseMessage);
    if (game.waits[member.seat].isAwaited()) endWait(room, member.seat, now);
    else sendWaiting(room, member, now);
    broadcastSeatEvent(room, member.seat, net::SeatEvent::Back, 0, &member);
}

}  // namespace

void listGames(const LobbyRequest& request) {
    std::vector<net::GameInfo> games;
    for (const auto& [id, room] : request.rooms.all)
        if (!room.unlisted && !room.isOver())
            games.push_back(
                {.id = id,
                 .name = room.name,
                 .map = room.map,
                 .players = static_cast<std::uint8_t>(room.occupiedSeats()),
                 .capacity = static_cast<std::uint8_t>(room.capacity),
                 // While it is being set up there is nothing to watch, and who waits for it would be refused.
                 .running = room.game != nullptr,
                 .locked = !room.password.empty(),
                 .ageSeconds = static_cast<std::uint32_t>(wholeSeconds(request.now - room.createdAt)),
                 .watchable = room.options.allowSpectators != 0});
    request.from.send(net::Msg::GameList, net::written(games));
}

void createGame(const LobbyRequest& request) {
    Rooms& rooms = request.rooms;
    Peer& peer = request.from;
    if (const std::string fault = rooms.whyNoRoom(peer); !fault.empty()) {
        logBy(peer, formatted("client %u: create refused -- %s", peer.id, fault.c_str()));
        return refuseJoin(peer, fault);
    }
    constexpr std::size_t longestMission = 256;
    net::Reader reader(request.payload);
    auto asked = net::read<net::NewRoom>(reader);
    if (!net::isPathfindingMode(asked.options.pathfindingMode))
        return sendReject(peer, "invalid pathfinding mode");
    if (!isReadWhole(reader) || asked.mission.size() > longestMission) return;
    for (const std::string& fault :
         {asked.name.empty() ? "" : faultOfName(asked.name), faultOfPassword(asked.password)})
        if (!fault.empty()) return refuseJoin(peer, fault);
    if (!rooms.options.isPrivate() && (isLoadTest(asked.options) || !asked.mission.empty()))
        return sendReject(peer,
                          "public servers do not accept benchmark, stress or campaign mission requests");
    try {
        if (asked.mission.empty() && mapgen::isGeneratedMapId(asked.map))
            asked.seats = static_cast<std::uint8_t>(mapgen::parseMapId(asked.map).players);
    } catch (const std::runtime_error& fault) {
        return refuseJoin(peer, fault.what());
    }

    Room& room = openRoom(rooms, asked, peer, request.now);
    joinAt(room, peer, asked.watch ? noSeat : 0);
    logBy(peer, formatted("client %u created game %u '%s' on '%.80s' (%s)", peer.id, room.id,
                          room.name.c_str(), (room.mission.empty() ? room.map : room.mission).c_str(),
                          describeRules(room.options).c_str()));
}

void joinGame(const LobbyRequest& request) {
    Peer& peer = request.from;
    net::Reader reader(request.payload);
    const auto [id, password] = net::read<net::EntryRequest>(reader);
    if (!reader.ok) return;
    Room* const room = request.rooms.find(id);
    if (!room) return refuseJoin(peer, "no such game");
    if (room->hasStarted()) return refuseJoin(peer, "game already started");
    if (const Micros wait = room->door.lockedFor(removedKey(peer), request.now); wait > Micros())
        return refuseJoin(
            peer, formatted("the host removed you from the game -- try again in %llds", secondsBegun(wait)));
    if (const std::string fault = whyNoEntry(request, *room, password); !fault.empty())
        return refuseJoin(peer, fault);
    const auto open = std::ranges::find(room->seats, SeatKind::Open, &net::SlotInfo::kind);
    if (open == room->seats.end()) return refuseJoin(peer, "game is full");

    const auto seat = static_cast<int>(open - room->seats.begin());
    joinAt(*room, peer, seat);
    logBy(peer, formatted("client %u joined game %u at slot %d", peer.id, room->id, seat));
}

void spectate(const LobbyRequest& request) {
    Peer& peer = request.from;
    net::Reader reader(request.payload);
    const auto [id, password] = net::read<net::EntryRequest>(reader);
    if (!reader.ok) return;
    Room* const room = request.rooms.find(id);
    if (!room || !room->game || room->isOver()) return refuseJoin(peer, "game not found or ended");
    if (!room->options.allowSpectators) {
        logBy(peer,
              formatted("game %u: client %u refused as a spectator (spectators off)", room->id, peer.id));
        return refuseJoin(peer, "spectators are not allowed in this game");
    }
    if (const std::string fault = whyNoEntry(request, *room, password); !fault.empty())
        return refuseJoin(peer, fault);

    nameApart(*room, peer);
    Member& member = enter(*room, peer, noSeat);
    member.progress.loaded = true;
    member.nextLogTick = 0;
    offerPackage(*room, member, PackageKind::Map);
    offerPackage(*room, member, PackageKind::Mods);
    sendGameStarting(*room, member, 0);
    if (room->game->waits.anyAwaited()) sendWaiting(*room, member, request.now);
    logBy(peer, formatted("game %u: client %u SPECTATING (replaying %u ticks)", room->id, peer.id,
                          room->game->tick()));
}

void resumeSeat(const LobbyRequest& request) {
    Peer& peer = request.from;
    const auto asked = net::readWhole<net::ResumeRequest>(request.payload);
    if (!asked) return;
    const auto [id, token, fromTick] = *asked;
    Room* const room = request.rooms.find(id);
    if (!room || !room->game) return refuseJoin(peer, "game not found or ended");
    Game& game = *room->game;
    const int seat = seatOfToken(*room, token);
    if (seat == noSeat) return refuseJoin(peer, whyNoSeat(game, token));
    if (fromTick > game.tick()) return refuseJoin(peer, "the game has no such tick");

    const bool wasAwaited = game.waits[seat].isAwaited();
    Member& member = reseat(*room, peer, seat, fromTick);
    grantSeat(game, member, token, fromTick);
    welcomeBack(*room, member, request.now);
    logBy(peer, formatted("game %u: client %u RESEATED slot %d from tick %u (%u ticks to send)%s", room->id,
                          peer.id, seat, fromTick, game.tick() - fromTick, wasAwaited ? ", wait over" : ""));
}

}  // namespace vh::srv
