#pragma once

#include "server/rooms/room.h"

// What the members of a running game send: their input, and how far they have come.
namespace vh::srv {

void noteLoadProgress(const Request& request);
// A client that has built another match than the referee gets no further than this.
void noteLoaded(const Request& request);

void takeCommands(const Request& request);
// Takes any of the four messages of a selection order.
void takeOrderMessage(const Request& request);

void judgeHash(const Request& request);
void noteProgress(const Request& request);
void setPause(const Request& request);

}  // namespace vh::srv
