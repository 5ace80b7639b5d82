#pragma once

#include "server/rooms/room.h"

// The requests that change who sits where, before a match begins. What its sender may not do is ignored.
namespace vh::srv {

// The host may edit any seat, and a player its own.
void setSeat(const Request& request);
void moveSeat(const Request& request);
void kick(const Request& request);

struct Reseating {
    int aiRemoved = 0;
    std::vector<Member*> moved;
    bool changed = false;
};

// Gives the room so many seats, which must be enough for its people.
Reseating applyCapacity(Room& room, int capacity);

}  // namespace vh::srv
