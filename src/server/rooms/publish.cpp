/*
 * Builds the messages that tell the members of a room about its state, their seats and the start
 * of the game. Lobby updates and the start message take their room state from one helper, so both
 * describe a room in the same way. A caller that changes something the players must agree to
 * begins a new revision first and publishes afterwards, so that the state sent out already carries
 * the new number and the cleared ready flags.
 */
#include "server/rooms/publish.h"

#include "data/generator/map_id.h"

#include <algorithm>
#include <utility>

namespace vh::srv {

namespace {

net::RoomState stateOf(const Room& room) {
    // The password itself stays on the server; members learn only whether there is one. mapReady
    // is worked out anew for each message, so it follows the transfers without a stored flag.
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

}  // namespace

void broadcast(Room& room, net::Msg type, ByteView message, const Member* except) {
    for (Member& member : room.members)
        if (&member != except) member.peer.send(type, message);
}

bool holdsPackages(const Room& room, const Member& member) {
    // A kind for which the room has no package counts as held, so a room without packages passes
    // here. Whether a package is missing from the room itself is for mapsReady to find.
    return std::ranges::all_of(packageKinds, [&](PackageKind kind) {
        return !room.packages[kind] || member.transfers[kind].verified;
    });
}

bool mapsReady(const Room& room) {
    // Missions and generated maps need no map package. Any other map does, and until the server
    // has it the room is not ready, whatever its members hold.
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
    // publish skips whoever has this flag, so repeated updates do not offer the same package
    // again.
    member.transfers[kind].offered = true;
    member.peer.conn.send(packageTerms[kind].offer,
                          net::maps::offer(room.id, kind == PackageKind::Map ? room.map : net::maps::modsName,
                                           *room.packages[kind]));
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
    // A watcher has no seat to index, and the host's own flag stays. exchange clears each flag and
    // yields its old value: with three guests of whom two were ready, the sum is 2.
    for (const Member& member : room.members)
        if (!member.isWatcher() && !room.isHost(member))
            unreadied += std::exchange(room.seats[member.seat].ready, 0);
    return unreadied;
}

void sendPlace(const Room& room, Member& member) {
    member.peer.send(net::Msg::JoinResult,
                     written(net::JoinResult{true, member.seatOnWire(), {}, room.revision}));
}

void refuseJoin(Peer& peer, const std::string& text) {
    peer.send(net::Msg::JoinResult, written(net::JoinResult{.text = text}));
}

void sendGameStarting(const Room& room, Member& member, std::uint64_t resumeToken) {
    net::RoomState state = stateOf(room);
    // The client must build the match from the seats that the game began with, so they replace the
    // room's present ones. This needs room.game to be set.
    state.slots = room.game->startSeats;
    net::Writer message;
    put(message, state);
    put(message, net::GameStart{member.seatOnWire(), room.seed, resumeToken, room.game->tick()});
    member.peer.send(net::Msg::GameStarting, message.payload);
}

void broadcastSeatEvent(Room& room, int seat, net::SeatEvent event, std::uint32_t value,
                        const Member* except) {
    broadcast(room, net::Msg::SeatEvent,
              written(net::SeatNews{static_cast<std::uint8_t>(seat), event, value}), except);
}

}  // namespace vh::srv
