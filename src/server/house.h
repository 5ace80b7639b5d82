#pragma once

#include "server/accounts/accounts.h"
#include "server/peers/admission.h"
#include "server/replays/replays.h"
#include "server/rooms/lan_announcer.h"
#include "server/rooms/room.h"
#include "server/status.h"

namespace vh::srv {

// The parts of one server, side by side. It does nothing itself, and only the loop and the dispatch know it:
// everything below them is handed just the parts that it needs. All of it belongs to the network thread.
struct House {
    // The options and the runner must outlive it. Throws when the accounts cannot be read. It opens no
    // socket.
    House(const Options& serverOptions, std::shared_ptr<const DataSet> data, Runner& runner);

    const Options& options;
    Listener listener;
    StatusListener status;
    std::optional<Accounts> accounts;  // Only a server that asks for a sign-in has them.
    Peers peers;
    Uploads uploads;
    Replays replays;
    Rooms rooms;
    LanAnnouncer lan;
};

}  // namespace vh::srv
