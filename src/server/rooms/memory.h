#pragma once

#include "server/rooms/room.h"

// The memory that running games share. The mods and the rules of a map decide how much one takes.
namespace vh::srv {

// What a single game may take.
std::uint64_t mostMemory(const Options& options);

// Ends games, or refuses starts, until the others fit into what the server has for all of them.
void easeMemory(Rooms& rooms);

// Leaves a job of the room to itself. It takes no more memory, and most end as soon as they ask for some.
void giveUp(Rooms& rooms, Room& room, std::function<bool()> hasEnded);

}  // namespace vh::srv
