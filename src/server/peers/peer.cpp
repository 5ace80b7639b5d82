#include "server/peers/peer.h"

#include "net/link/auth.h"
#include "server/limits/log.h"

namespace vh::srv {

void sendReject(Peer& peer, const std::string& text) {
    net::Writer message;
    message.str(text);
    peer.send(net::Msg::Reject, message);
    logLine("reject client %u: %s", peer.id, text.c_str());
}

void rejectAndClose(Peer& peer, const std::string& text, std::string_view reason) {
    sendReject(peer, text);
    peer.close(reason);
}

std::string addressKey(const Peer& peer) { return "ip:" + networkOf(peer.address); }

std::string userKey(std::string_view account) { return "user:" + auth::foldUsername(account); }

}  // namespace vh::srv
