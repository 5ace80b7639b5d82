#pragma once

#include "server/limits/options.h"
#include "server/packages/package_kind.h"
#include "server/peers/party.h"

#include <vector>

namespace vh::srv {

// Adds up the packages that are arriving, being checked or in use. Each counts twice: as bytes and as files.
class MemoryAccount {
  public:
    // An empty party stands for a connection that is gone, and nobody's share has the package.
    void add(Party holder, std::uint64_t bytes);
    std::uint64_t used() const;

    // Throws the refusal unless this peer may bring `size` bytes in place of `replacing` that are counted
    // now.
    void admit(const Peer& peer, PackageKind kind, std::uint64_t size, std::uint64_t replacing,
               const Options& options) const;

  private:
    struct Holding {
        Party holder;
        std::uint64_t weight;
    };
    std::vector<Holding> holdings;
};

constexpr std::uint64_t packageWeight(std::uint64_t bytes) { return 2 * bytes; }

}  // namespace vh::srv
