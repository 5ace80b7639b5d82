#pragma once

#include "server/replays/replays.h"
#include "server/rooms/room.h"

namespace vh::srv {

// Tells the rooms whose games are over, and removes those that nobody needs any more.
void endGames(Rooms& rooms, Replays& replays, Time now);
// When endGames next has something to do in this room.
Time nextEndDeadline(const Room& room, const Timeouts& timeouts);

// Hands over every game as far as it has come, for a server that stops.
void abandonGames(Rooms& rooms, Replays& replays);

}  // namespace vh::srv
