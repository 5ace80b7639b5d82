#pragma once

#include "server/rooms/room.h"

namespace vh::srv {

// Sends connections away while more are signed in than the server takes: first the latest idle one of whoever
// has the most. So nobody can fill the server and keep the others out, and who is refused hears why.
void easeCrowding(Peers& peers, Rooms& rooms, Time now);

}  // namespace vh::srv
