#pragma once

#include "server/rooms/room.h"

// How a room gets its packages from the host, and its members get them from the room.
namespace vh::srv {

// Handles any message about a map or about game mods. A fault is answered with a refusal, after which the
// sender may try again.
void packageMessage(const Request& request);

// Gives the rooms the packages that have passed their checks, and asks for those that the cache lacks.
void finishValidations(Uploads& uploads, Rooms& rooms, Peers& peers, Time now);

// The room lets go of a package and of all transfers of it. A map may need the mods, so it goes with them.
void forgetMap(Room& room);
void forgetMods(Room& room);

MemoryAccount packageMemory(const Rooms& rooms, const Uploads& uploads, const Peers& peers);

}  // namespace vh::srv
