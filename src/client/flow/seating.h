#pragma once

#include "client/view/messages.h"
#include "client/view/viewer.h"
#include "net/session/room_view.h"
#include "net/wire/bundle.h"

namespace vh::client {

// A match begins in this room: who looks at it, who sits where, and whom the player's chat and voice reach.
void takeSeats(Viewer& viewer, const net::RoomView& room, bool spectator);

// The names, colours and kinds of the seats alone, which is all that a replay knows.
void nameSeats(Seats& seats, const std::array<net::SlotInfo, net::seatCount>& slots);

// Shows that an AI has taken a seat over. Other events need no word.
void noteEvent(const net::Event& event, std::uint32_t tick, Viewer& viewer, Messages& messages);

}  // namespace vh::client
