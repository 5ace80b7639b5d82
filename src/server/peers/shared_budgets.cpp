#include "server/peers/shared_budgets.h"

#include "server/limits/options.h"

namespace vh::srv {

namespace {

// The limits of one resource, per second. A connection that stays within `modest` is not bound by `server`.
struct Shares {
    std::uint64_t connection, server, modest;
};
constexpr Shares requestShares = {128, 2048, 64};
constexpr Shares byteShares = {4 * mib, 32 * mib, 256 * kib};
constexpr Shares workShares = {65536, 524288, 16384};
constexpr Shares uploadShares = {4 * mib, 16 * mib, 256 * kib};
// Whoever asks for little is heard although his neighbours behind one address use up what it has.
constexpr std::uint64_t requestsPerAddress = 512, modestNeighbour = 32, requestsPerAccount = 256;

bool serverHasRoom(const RateWindow& own, const RateWindow& server, const Shares& shares, std::uint64_t cost,
                   Time now) {
    return own.used(now) <= shares.modest || server.hasRoom(now, shares.server, cost);
}

bool hasRoom(const RateWindow& own, const RateWindow& server, const Shares& shares, std::uint64_t cost,
             Time now) {
    return own.hasRoom(now, shares.connection, cost) && serverHasRoom(own, server, shares, cost, now);
}

}  // namespace

bool SharedBudgets::takeOwnRequest(Peer& peer, unsigned cost, Time now) {
    if (peer.usage.requests.take(now, requestShares.connection, cost)) return true;
    peer.close("request rate exceeded");
    return false;
}

bool SharedBudgets::takeRequest(Peer& peer, unsigned cost, Time now) {
    if (!takeOwnRequest(peer, cost, now)) return false;
    const bool isModest = peer.usage.requests.used(now) <= modestNeighbour;
    if (!takeAt(requestsByKey, peer.address, now, isModest ? 2 * requestsPerAddress : requestsPerAddress,
                cost))
        return false;
    if (!peer.account.empty() && !requestsByKey.take(userKey(peer.account), now, requestsPerAccount, cost))
        return false;
    if (!serverHasRoom(peer.usage.requests, requests, requestShares, cost, now)) return false;
    requests.charge(now, cost);
    return true;
}

bool SharedBudgets::takeInput(Peer& peer, std::uint64_t bytes, std::uint64_t work, Time now) {
    const std::string key = budgetKey(peer);
    const struct {
        RateWindow &own, &server;
        KeyedBudget& byKey;
        const Shares& shares;
        std::uint64_t cost;
    } charges[] = {{peer.usage.inputBytes, inputBytes, bytesByKey, byteShares, bytes},
                   {peer.usage.inputWork, inputWork, workByKey, workShares, work}};

    for (const auto& c : charges)
        if (c.cost > 0 && !(hasRoom(c.own, c.server, c.shares, c.cost, now) &&
                            c.byKey.hasRoom(key, now, c.shares.connection, c.cost)))
            return false;
    for (const auto& c : charges) {
        if (c.cost == 0) continue;
        c.own.charge(now, c.cost);
        c.server.charge(now, c.cost);
        c.byKey.take(key, now, c.shares.connection, c.cost);
    }
    return true;
}

void SharedBudgets::exhaustInput(Peer& peer, Time now) {
    peer.usage.inputBytes = {};
    peer.usage.inputBytes.charge(now, byteShares.connection);
}

bool SharedBudgets::hasInputLeft(const Peer& peer, Time now) const {
    return hasRoom(peer.usage.inputBytes, inputBytes, byteShares, 1, now);
}

bool SharedBudgets::hasUploadLeft(const Peer& peer, Time now) const {
    return hasRoom(peer.usage.uploadBytes, uploadBytes, uploadShares, uploadPiece, now);
}

void SharedBudgets::chargeUpload(Peer& peer, std::size_t bytes, Time now) {
    peer.usage.uploadBytes.charge(now, bytes);
    uploadBytes.charge(now, bytes);
}

}  // namespace vh::srv
