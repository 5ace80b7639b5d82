#pragma once

#include "server/rooms/room.h"

// Chat and voice. Before the start everybody hears everybody. In a game a player chooses who hears it, and
// nobody hears a watcher, who sees what all players do.
namespace vh::srv {

void relayChat(const Request& request);

// The server never decodes audio. It drops voice wherever that could stand in the way of ticks.
void relayVoice(const Request& request);
void setVoiceListen(Peer& peer, ByteView payload);

}  // namespace vh::srv
