#pragma once

#include "server/rooms/room.h"

// The requests of a peer that is in no room. One that is malformed gets no answer.
namespace vh::srv {

void listGames(const LobbyRequest& request);
void createGame(const LobbyRequest& request);
void joinGame(const LobbyRequest& request);
// Lets the peer watch a running game from its first tick.
void spectate(const LobbyRequest& request);
// Gives a player whose connection broke its seat back, and the ticks that it has missed.
void resumeSeat(const LobbyRequest& request);

}  // namespace vh::srv
