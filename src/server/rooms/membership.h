#pragma once

#include "server/rooms/room.h"

// How connections come into a room and go out of it, and who has the host's powers afterwards.
namespace vh::srv {

Member& enter(Room& room, Peer& peer, int seat);

// Every road out of a room ends here. The peer is in the lobby again, and its transfers, its place in the
// log and its queued commands are gone with the Member. The seat stays as it is.
void release(Room& room, Member& member);
void releaseAll(Room& room);

// Releases a member, tells it why, and closes its connection.
void unseat(Room& room, Member& member, const char* reason);

// The member gives up its place for good. A room that has not started is destroyed with its last member.
void leaveRoom(Rooms& rooms, Room& room, Member& member, const std::string& reason, Time now);
void leaveGame(const Request& request);

// The key under which the door of a room knows whom the host has removed.
std::string removedKey(const Peer& peer);

// Gives up the member's seat in a running game. Unlike one who leaves, it watches what becomes of the others.
void watchOn(Room& room, Member& member, Time now);

// The match no longer waits for the player of this seat, if it does.
void giveUpAwaited(Room& room, int seat, Time now);

// Gives the host's powers of a running game to another player, or closes the game of a LAN server.
void passHost(Room& room, const Options& options, Time now);

// A match takes its share of the server from somebody who is still in it. Who has left one to the others may
// begin the next.
void passShare(Room& room);

// Drops the connections that have failed or were closed. The seat of a running game waits for its player.
void dropFailed(Peers& peers, Rooms& rooms, Time now);

// A seat keeps its side, colour and team for whoever comes next.
void occupy(net::SlotInfo& seat, const Peer& peer);
void vacate(net::SlotInfo& seat);

}  // namespace vh::srv
