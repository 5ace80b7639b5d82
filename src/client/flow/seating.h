#pragma once

#include "client/view/messages.h"
#include "client/view/viewer.h"
#include "net/session/room_view.h"
#include "net/wire/bundle.h"
#include "net/wire/replay_header.h"

namespace vh::client {

// A match begins in this room: who looks at it, who sits where, and whom the player's chat and voice reach.
void takeSeats(Viewer& viewer, const net::RoomView& room, bool spectator);

// The same for a replay, which knows the colours and kinds of the seats but no names.
void watchReplay(Viewer& viewer, const net::ReplayHeader& replay);

// Shows that a player has left, or that an AI has taken his seat over.
void noteEvent(const net::Event& event, std::uint32_t tick, Viewer& viewer, Messages& messages);

}  // namespace vh::client
