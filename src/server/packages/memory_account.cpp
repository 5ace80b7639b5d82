#include "server/packages/memory_account.h"

#include "base/report.h"
#include "net/packages/package.h"

#include <algorithm>
#include <utility>

namespace vh::srv {

void MemoryAccount::add(Party holder, std::uint64_t bytes) {
    if (bytes > 0) holdings.push_back({std::move(holder), packageWeight(bytes)});
}

std::uint64_t MemoryAccount::used() const {
    std::uint64_t sum = 0;
    for (const Holding& holding : holdings) sum += holding.weight;
    return sum;
}

void MemoryAccount::admit(const Peer& peer, PackageKind kind, std::uint64_t size, std::uint64_t replacing,
                          const Options& options) const {
    const auto afterwards = [&](std::uint64_t held) {
        return held + packageWeight(size) - std::min(held, packageWeight(replacing));
    };
    const char* const noun = packageTerms[kind].noun;
    // A host who reads of a budget offers his package again and again, so one for which there will never be
    // room gets other words.
    const std::uint64_t share = options.limits.mapMemory / (options.isAmongFriends() ? 1 : 2);
    const std::uint64_t largest = std::min(net::maps::maxPackageBytes, share / packageWeight(1));
    if (size > largest)
        throw std::runtime_error(formatted("%s too large for this server (%llu MiB at most)", noun,
                                           static_cast<unsigned long long>(largest / mib)));
    if (afterwards(used()) > options.limits.mapMemory)
        throw std::runtime_error(formatted("server %s memory budget reached", noun));
    if (options.isAmongFriends()) return;

    std::uint64_t ofParty = 0;
    for (const Holding& holding : holdings)
        if (sameParty(holding.holder, peer)) ofParty += holding.weight;
    if (afterwards(ofParty) > options.limits.mapMemory / 2)
        throw std::runtime_error(
            formatted("your share of the server %s memory budget is used up (one address or account may hold "
                      "half; a package may be a quarter of it at most)",
                      noun));
}

}  // namespace vh::srv
