#pragma once

#include "net/replays/part_files.h"
#include "net/wire/replay_header.h"

#include <memory>

namespace vh::net {

// Records a match while it is played, so that a crash loses only what was not flushed. Its owner decides when
// to flush and to sync. A disk that fails costs nothing if it works again before the end.
class ReplayWriter {
  public:
    ReplayWriter();
    ~ReplayWriter();  // finishes

    // Creates game-<id>-<time>.vhrep.part in the folder, or the same with one of the next 63 times.
    bool open(const std::filesystem::path& folder, const ReplayHeader& header, std::uint32_t gameId,
              std::uint64_t time);

    // Takes into memory what it has not seen of the match. Cheap enough for every frame.
    void append(const Recording& match);
    // False when the ticks could not be written; the next flush tries them again.
    bool flush();
    // Has a thread of its own push what was flushed to the disk.
    void syncAsync();

    // Returns the path of the replay. It is empty when no tick was recorded, and after a failure, which
    // leaves the files to `recoverReplayParts`.
    std::filesystem::path finish();

    bool isOpen() const { return part.has_value(); }
    const std::filesystem::path& path() const { return partPath; }
    std::uint32_t ticks() const { return written.ticks; }
    std::size_t pendingBytes() const { return partPending.size() + checkPending.payload.size(); }
    bool failed() const { return hasFailed; }  // the last flush, or a sync since then
    const std::string& error() const { return lastError; }

  private:
    class Syncer;

    std::optional<platform::LockedFile> part, side;
    std::unique_ptr<Syncer> syncer;
    std::filesystem::path partPath;
    Bytes head;        // the header and the count's placeholder
    TickSpan written;  // Its `ticks` counts the pending ones too.
    std::uint64_t sideSize = 0;
    Bytes partPending;
    Writer checkPending;
    std::vector<ReplayCheck> checks;
    bool hasFailed = false;
    std::string lastError;

    bool begin(platform::LockedFile created);
    void rewind();
    bool failWriting();
};

}  // namespace vh::net
