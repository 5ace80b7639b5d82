#pragma once

#include "net/wire/command.h"

#include <cstdint>
#include <vector>

namespace vh::client {

// What a component wants of those above it. Anybody sets a field; a road acts on it and clears it.
struct Requests {
    bool leave = false;          // End this view and go back to where it was opened.
    bool quit = false;           // End the program.
    bool applySettings = false;  // The settings have changed.
    bool poster = false;         // Draw the whole map into a picture file.
    bool gameMenu = false;       // Open the in-game menu.
    bool modalShown = false;  // A screen ran a loop of its own: the time since the last frame does not count.
};

// The player's commands on their way to the server, or to a local World.
struct Outbox {
    std::vector<net::Command> pendingCommands;
    std::uint32_t nextOrderId = 1;  // For the next selection order. It is given when the order is sent.
};

}  // namespace vh::client
