#pragma once

#include "server/rooms/room.h"

// A running game waits for a player who is silent, gone or far behind, until that seat's allowance is spent.
// Then an AI takes the seat over. All of these need a room that has a game.
namespace vh::srv {

void beginWait(Room& room, int seat, const char* reason, Time silentSince, Time now);
// Does nothing for a seat that is not awaited.
void endWait(Room& room, int seat, Time now);
void sendWaiting(const Room& room, Member& member, Time now);

// Charges the players who are so far behind that the next tick cannot be closed.
void chargeHolds(Room& room, const Options& options, Time now);

// Makes the next tick due now, unless something else keeps the game still.
void restartPace(Room& room, Time now);
// Does nothing for a game that is not paused.
void endPause(Room& room, Time now);

// Begins and ends the waits for silent players, and gives away the seats whose time is up.
void watchSeats(Rooms& rooms, Time now);
// When watchSeats next has something to do in this room.
Time nextSeatDeadline(const Room& room, const Timeouts& timeouts);

}  // namespace vh::srv
