#pragma once

#include "net/replays/replay_writer.h"

#include <cstdint>
#include <filesystem>
#include <optional>

namespace vh::net {
class MpClient;
}

namespace vh::client {

// Keeps the match that the session plays in a file, so that a crash loses a second of it at most. A disk that
// refuses never disturbs the match: it is tried again, and said once.
class ReplayRecorder {
  public:
    // The folder may be empty.
    ReplayRecorder(net::MpClient& session, std::filesystem::path folder);
    ~ReplayRecorder();  // Takes what the session still holds, and finishes the file.

    // A match has been set up. The same match set up again goes on in the same file.
    void begin(std::uint64_t gameplayDigest, std::uint64_t nowMs);
    // Once a frame.
    void pump(std::uint64_t nowMs);
    // The player's result is decided: puts all on the disk now. Returns whether it is there.
    bool saveResult(std::uint32_t played, bool watching, std::uint64_t nowMs);

  private:
    struct Wanted {
        std::uint32_t gameId = 0, seed = 0;
        net::ReplayHeader header;
    };
    enum class Failures { Told, Silent };

    bool isOfThisGame() const;
    void tryOpen(Failures failures, std::uint64_t nowMs);
    void flush(std::uint64_t nowMs);
    void finish();
    void drainAndFinish();

    net::MpClient& session;
    std::filesystem::path folder;
    std::optional<Wanted> wanted;
    std::optional<net::ReplayWriter> writer;
    std::uint64_t retryAtMs = 0, lastFlushMs = 0, lastSyncMs = 0;
};

}  // namespace vh::client
