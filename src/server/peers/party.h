#pragma once

#include "server/peers/peer.h"

namespace vh::srv {

// Who has a share of what all clients use together. Players behind one public address are one party, and so
// are the connections of one account.
struct Party {
    PeerId peer = 0;
    std::string network;  // Empty on this machine, where a proxy may stand in for anybody.
    std::string account;  // Empty for a guest.

    Party() = default;
    Party(const Peer& someone);  // Any of its connections stands for a party.
};

bool sameParty(const Party& a, const Party& b);

}  // namespace vh::srv
