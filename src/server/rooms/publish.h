#pragma once

#include "net/wire/game_messages.h"
#include "net/wire/room_messages.h"
#include "server/rooms/room.h"

// What the members of a room are told about it.
namespace vh::srv {

// Sends the message to every member but `except`.
void broadcast(Room& room, net::Msg type, ByteView message, const Member* except = nullptr);

// True when the server and every member hold the packages that the room's game needs.
bool mapsReady(const Room& room);
bool holdsPackages(const Room& room, const Member& member);

void sendRoomState(const Room& room, Member& member);
void offerPackage(const Room& room, Member& member, PackageKind kind);
// Sends everybody the room's state, and offers each member the packages that it has not been offered yet.
void publish(Room& room);

// Begins a new revision, for which every player but the host has to get ready again. Returns how many were.
int revise(Room& room, std::uint8_t changeFlags);

// Tells a member where it sits, and a peer why it does not.
void sendPlace(const Room& room, Member& member);
void refuseJoin(Peer& peer, const std::string& text);

// Tells a member all that it needs to build the same match as the referee.
void sendGameStarting(const Room& room, Member& member, std::uint64_t resumeToken);

void broadcastSeatEvent(Room& room, int seat, net::SeatEvent event, std::uint32_t value = 0,
                        const Member* except = nullptr);

// The payload of both Paused and Resumed.
constexpr std::array<std::uint8_t, 2> pauseMessage = {1, 0};

}  // namespace vh::srv
