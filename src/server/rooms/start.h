#pragma once

#include "server/rooms/room.h"

// Building a referee takes up to seconds, so a start has two halves, and all other rooms go on between them.
namespace vh::srv {

// If the room is ready, its members are put on hold and a worker builds the referee.
void requestStart(const Request& request);

// Announces the games whose referees are built. A room whose start failed is back in its lobby.
void finishStarts(Rooms& rooms, Time now);

}  // namespace vh::srv
