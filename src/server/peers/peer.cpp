#include "server/peers/peer.h"

#include "base/ascii.h"
#include "base/report.h"
#include "net/link/auth.h"

namespace vh::srv {

void logBy(const Peer& peer, const std::string& line) {
    if (!peer.logLimiter->allows(peer.lastHeard)) return;
    if (const std::size_t gap = peer.logLimiter->takeLeftOut())
        logLine("(%zu lines left out: clients caused too many)", gap);
    // Refusals quote what was refused, which a client can make as long as a frame.
    logLine("%.300s", line.c_str());
}

void sendReject(Peer& peer, const std::string& text) {
    peer.send(net::Msg::Reject, written(net::Farewell{text}));
    logBy(peer, formatted("reject client %u: %s", peer.id, text.c_str()));
}

void rejectAndClose(Peer& peer, const std::string& text, std::string_view reason) {
    sendReject(peer, text);
    peer.close(reason);
}

bool isReservedName(std::string_view name) { return sameName(name, "SERVER") || sameName(name, "SYSTEM"); }

std::string addressKey(const Peer& peer) { return "ip:" + householdOf(peer.address); }

std::string userKey(std::string_view account) { return "user:" + auth::foldUsername(account); }

std::string budgetKey(const Peer& peer) {
    return peer.account.empty() ? addressKey(peer) : userKey(peer.account);
}

}  // namespace vh::srv
