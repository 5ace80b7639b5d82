#pragma once

#include "net/packages/package.h"
#include "server/limits/runner.h"
#include "server/packages/memory_account.h"
#include "server/peers/peers.h"

namespace vh::srv {

using net::maps::PackagePtr;

// What a host has offered or sent.
struct Upload {
    PackageKind kind = PackageKind::Map;
    std::string digest;
    std::uint32_t size = 0;
    std::optional<Bytes> bytes;  // Without them the package is only looked for in the server's cache.
    std::string inUse = {};      // The digests of all rooms' packages, which must not make way for this one.
};

struct Checked {
    PackagePtr package;   // Null when it was only looked for, and the cache does not hold it.
    std::string unsaved;  // why the cache could not take it
};

// One package that is being checked. Whoever wants the result holds this, and letting go of it cancels the
// check: so a member that leaves, or a room that gets another map, can never receive a stale package.
class Validation {
  public:
    Validation(Validation&&) = default;
    Validation& operator=(Validation&& other) noexcept;
    ~Validation();

    const Upload& upload() const;  // without its bytes
    bool hasEnded() const;
    // Throws what is wrong with the package.
    Checked take();

  private:
    friend class Uploads;
    struct State;
    std::shared_ptr<State> state;

    explicit Validation(std::shared_ptr<State> shared) : state(std::move(shared)) {}
};

// Checks packages, one at a time and off the network thread, and keeps the good ones in the cache.
class Uploads {
  public:
    Uploads(const Options& serverOptions, Runner& runner);

    // Throws the refusal when too many checks are under way.
    void requireCapacity(const Peers& peers, const Peer& uploader) const;
    Validation validate(const Peers& peers, const Peer& uploader, Upload upload);

    // Notes which checks have ended. Their memory no longer counts from here on.
    void collect();
    void countInto(MemoryAccount& account, const Peers& peers) const;

  private:
    const Options& options;
    std::unique_ptr<Worker> worker;
    std::vector<std::shared_ptr<Validation::State>> running;  // Cancelled ones stay until their jobs end.
};

}  // namespace vh::srv
