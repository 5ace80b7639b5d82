#pragma once

#include "server/rooms/room.h"

// The road of a tick: it is closed with what the players have sent, played by the referee on the game's
// worker, and then sent to everybody.
namespace vh::srv {

// Closes the next tick of every game that is due and that no player is too far behind for.
void closeDueTicks(Rooms& rooms, SharedBudgets& budgets, Time now);
// When closeDueTicks next has something to do in this room.
Time nextTickDeadline(const Room& room);

// Sends the ticks that the referees have played.
void finishTicks(Rooms& rooms, Time now);

// Sends the log to watchers and returning players, no faster than their connections take it.
void feedLateJoiners(Rooms& rooms);
bool awaitsLog(const Room& room, const Member& member);

}  // namespace vh::srv
