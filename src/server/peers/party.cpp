#include "server/peers/party.h"

namespace vh::srv {

Party::Party(const Peer& someone)
    : peer(someone.id),
      network(isLoopback(someone.address) ? "" : networkOf(someone.address)),
      account(someone.account.empty() ? "" : userKey(someone.account)) {}

bool sameParty(const Party& a, const Party& b) {
    return (a.peer != 0 && a.peer == b.peer) || (!a.network.empty() && a.network == b.network) ||
           (!a.account.empty() && a.account == b.account);
}

}  // namespace vh::srv
