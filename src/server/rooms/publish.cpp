#include "server/rooms/publish.h"

#include "data/generator/map_id.h"

#include <algorithm>
#include <utility>

namespace vh::srv {

namespace {

net::RoomState stateOf(const Room& room) {
    return {.gameId = room.id,
            .name = room.name,
            .map = room.map,
            .mission = room.mission,
            .options = room.options,
            .hostId = room.host,
            .mapReady = mapsReady(room),
            .capacity = static_cast<std::uint8_t>(room.capacity),
            .hasPassword = !room.password.empty(),
            .revision = room.revision,
            .changeFlags = room.changeFlags,
            .mapRequest = room.mapRequest,
            .slots = room.seats};
}

net::Writer written(const net::RoomState& state) {
    net::Writer message;
    net::put(message, state);
    return message;
}

void sendJoinResult(Peer& peer, bool joined, std::uint8_t seat, const std::string& text,
                    std::uint32_t revision) {
    net::Writer message;
    message.u8(joined);
    message.u8(seat);
    message.str(text);
    message.u32(revision);
    peer.send(net::Msg::JoinResult, message);
}

}  // namespace

void broadcast(Room& room, net::Msg type, const net::Writer& message, const Member* except) {
    for (Member& member : room.members)
        if (&member != except) member.peer.send(type, message);
}

bool holdsPackages(const Room& room, const Member& member) {
    return std::ranges::all_of(packageKinds, [&](PackageKind kind) {
        return !room.packages[kind] || member.transfers[kind].verified;
    });
}

bool mapsReady(const Room& room) {
    const bool needsMap = room.mission.empty() && !mapgen::isGeneratedMapId(room.map);
    if ((needsMap && !room.packages.map) || (room.options.gameMods && !room.packages.mods)) return false;
    return std::ranges::all_of(room.members,
                               [&](const Member& member) { return holdsPackages(room, member); });
}

void sendRoomState(const Room& room, Member& member) {
    member.peer.send(net::Msg::RoomUpdate, written(stateOf(room)));
}

void offerPackage(const Room& room, Member& member, PackageKind kind) {
    if (!room.packages[kind]) return;
    member.transfers[kind].offered = true;
    member.peer.conn.send(
        packageTerms[kind].offer,
        net::maps::offer(room.id, kind == PackageKind::Map ? room.map : "mods", *room.packages[kind]));
}

void publish(Room& room) {
    broadcast(room, net::Msg::RoomUpdate, written(stateOf(room)));
    for (const PackageKind kind : {PackageKind::Map, PackageKind::Mods})
        for (Member& member : room.members)
            if (!member.transfers[kind].offered) offerPackage(room, member, kind);
}

int revise(Room& room, std::uint8_t changeFlags) {
    ++room.revision;
    room.changeFlags = changeFlags;
    int unreadied = 0;
    for (const Member& member : room.members)
        if (!member.isWatcher() && !room.isHost(member))
            unreadied += std::exchange(room.seats[member.seat].ready, 0);
    return unreadied;
}

void sendPlace(const Room& room, Member& member) {
    sendJoinResult(member.peer, true, member.seatOnWire(), "", room.revision);
}

void refuseJoin(Peer& peer, const std::string& text) { sendJoinResult(peer, false, 0, text, 0); }

void sendGameStarting(const Room& room, Member& member, std::uint64_t resumeToken) {
    net::RoomState state = stateOf(room);
    state.slots = room.game->startSeats;
    net::Writer message = written(state);
    message.u8(member.seatOnWire());
    message.u32(room.seed);
    message.u64(resumeToken);
    message.u32(room.game->tick());
    member.peer.send(net::Msg::GameStarting, message);
}

void broadcastSeatEvent(Room& room, int seat, SeatEvent event, std::uint32_t value, const Member* except) {
    net::Writer message;
    message.u8(static_cast<std::uint8_t>(seat));
    message.u8(static_cast<std::uint8_t>(event));
    message.u32(value);
    broadcast(room, net::Msg::SeatEvent, message, except);
}

net::Writer pauseMessage() { return {{1, 0}}; }

net::Writer refusal(const Room& room, const std::string& text) {
    net::Writer message;
    message.u32(room.id);
    message.str(text);
    return message;
}

net::Writer chatLine(const std::string& speaker, const std::string& text) {
    net::Writer message;
    message.str(speaker);
    message.str(text);
    return message;
}

}  // namespace vh::srv
