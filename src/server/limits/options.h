#pragma once

#include "server/limits/time.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// How one server is run. These are plain values that nothing changes once the server has started.
namespace vh::srv {

constexpr std::uint64_t kib = 1 << 10, mib = 1 << 20;

struct Timeouts {
    Millis stall = 8s;        // A game begins to wait for a player that has been silent this long.
    Millis dropWait = 30s;    // A whole game waits at most this long for one seat.
    Millis silence = 15s;     // A connection that stays silent this long is closed.
    Millis loading = 30s;     // The same for a player that is still loading a game.
    Millis overDrain = 120s;  // An ended game waits this long for a watcher that takes no more of its log.
};

struct Limits {
    std::uint64_t games = 16;
    std::uint64_t runningGames = 4;
    std::uint64_t accounts = 10000;
    std::uint64_t mapMemory = 512 * mib;
    std::uint64_t mapStorage = 4096 * mib;
    std::uint64_t matchMemory = 2048 * mib;       // of one game
    std::uint64_t jointMatchMemory = UINT64_MAX;  // of all games; the program sets half of the machine's
    std::uint64_t replayMemory = 256 * mib;       // of one game
    std::uint64_t replayStorage = 4096 * mib;
};

// The threads that all running games share.
struct SimThreads {
    bool automatic = true;
    unsigned total = 1;
    std::vector<int> cpus;  // The processor of each thread, in order; -1 leaves a thread unpinned.
};

// How the server obtains its own certificate.
struct AcmeOptions {
    std::string domain;
    std::string email;  // It may be empty.
    std::string stateFolder = "vhserver-acme";
    std::string directory;  // The URL under which the certificate authority lists its services.
    bool termsAgreed = false;
    // A public authority looks for the answer to its challenge at port 80, so no option changes these two.
    std::uint16_t challengePort = 80;
    bool challengeOnLoopback = false;
};

// Folders and files are UTF-8.
struct Options {
    std::uint16_t port = 7677;
    std::string dataDir;
    std::string mapCacheDir;
    std::string replayDir;  // Without one the server keeps no replays.
    std::string accountsFile = "vhserver-accounts.conf";
    std::string tlsCert, tlsKey;
    std::optional<AcmeOptions> acme;
    bool requireAuth = true;
    bool openRegistration = true;
    bool allowPlaintext = false;
    bool local = false;  // Only this machine can connect.
    bool lan = false;    // A player hosts this server, which announces its game on the local network.
    std::optional<std::uint32_t> parentPid;
    std::optional<std::uint32_t> seed;  // of every game
    SimThreads sim;
    Limits limits;
    Timeouts timeouts;

    // A private server belongs to the one player at this machine, who may run benchmarks and missions on it.
    bool isPrivate() const { return local && !requireAuth; }
    // Among friends nobody's share of the server needs to be limited.
    bool isAmongFriends() const { return !requireAuth && (local || lan); }
};

}  // namespace vh::srv
