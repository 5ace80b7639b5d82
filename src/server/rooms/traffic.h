#pragma once

#include "server/rooms/room.h"

// What a connection's place in a room means for its reading, its writing and its deadlines.
namespace vh::srv {

// A peer together with its room and its record there; both are null for a peer that is in no room.
struct Whereabouts {
    Peer& peer;
    Room* room = nullptr;
    Member* member = nullptr;
};
Whereabouts locate(Peer& peer, Rooms& rooms);

// Calls `visit` with the whereabouts of every peer. It must not take anybody into or out of a room.
template <class Visit>
void forEachPeer(Peers& peers, Rooms& rooms, Visit visit) {
    for (auto& [id, peer] : peers.all)
        if (peer.room == 0) visit(Whereabouts{peer});
    for (auto& [id, room] : rooms.all)
        for (Member& member : room.members) visit(Whereabouts{member.peer, &room, &member});
}

// Uploads share a budget so that they cannot crowd out games, except where all traffic stays on one machine.
bool isPacedUpload(const Whereabouts& where, const Options& options);
bool mayBeRead(const Whereabouts& where, const SharedBudgets& budgets, const Options& options, Time now);

// Pings the quiet connections, and closes those that have been silent or slow for too long.
void enforceDeadlines(Peers& peers, Rooms& rooms, Time now);

// Queues the next pieces of downloads, and writes what the sockets take.
void pumpAndFlush(Peers& peers, Rooms& rooms);

// When the loop next has to look after this connection although its socket reports nothing.
Time nextAttention(const Whereabouts& where, const SharedBudgets& budgets, const Options& options, Time now);

}  // namespace vh::srv
