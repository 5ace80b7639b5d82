#pragma once

#include "server/rooms/room.h"

// The host's requests that change what a room plays. Those of other members are ignored.
namespace vh::srv {

// Once the game runs only its speed can change, and only if the rules allow that.
void setGameOptions(const Request& request);
void setRoomMap(const Request& request);
// Changes the name, the password, or both.
void setRoomInfo(const Request& request);

}  // namespace vh::srv
