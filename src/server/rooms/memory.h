#pragma once

#include "server/rooms/room.h"

// The memory that running games share. The mods and the rules of a map decide how much one takes.
namespace vh::srv {

// What a single game may take.
std::uint64_t mostMemory(const Options& options);

// Ends games, or refuses starts, until the others fit into what the server has for all of them.
void easeMemory(Rooms& rooms);

}  // namespace vh::srv
