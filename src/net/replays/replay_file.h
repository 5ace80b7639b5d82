#pragma once

#include "net/replays/recording.h"
#include "net/wire/replay_header.h"
#include "sim/setup/match_config.h"

#include <filesystem>

namespace vh::net {

// What the list of replays shows of a file.
struct ReplayPeek {
    bool playable = false;  // by its format, protocol and size; the rest may still be damaged
    std::uint32_t format = 0, protocol = 0;
    std::uint32_t ticks = 0;  // 0 when unknown
    std::string map;
};

// Reads at most 4096 bytes. False when the file does not begin like a replay.
bool peekReplayFile(const std::filesystem::path& file, ReplayPeek& peek);

// The ticks of a loaded replay. They were checked once and stay as the file has them: decoded, an hour would
// take several times the memory.
class StoredBundles {
  public:
    StoredBundles() = default;
    StoredBundles(Bytes fileBytes, std::vector<std::uint32_t> recordOffsets)
        : file(std::move(fileBytes)), offsets(std::move(recordOffsets)) {}

    std::size_t size() const { return offsets.size(); }
    bool empty() const { return offsets.empty(); }
    Bundle operator[](std::size_t tick) const;

  private:
    Bytes file;
    std::vector<std::uint32_t> offsets;
};

struct ReplayFile : ReplayHeader {
    std::string error;  // why it did not load; empty when it is simply damaged
    std::uint32_t format = 0, protocol = 0;
    sim::MatchConfig config;  // The caller adds data set and map.
    StoredBundles bundles;
    std::vector<ReplayCheck> checks;
};

// True only for a replay that is whole and sound. After false only `error`, `format` and `protocol` mean
// anything.
bool loadReplayFile(const std::filesystem::path& file, ReplayFile& replay);
bool loadReplay(Bytes bytes, ReplayFile& replay);

}  // namespace vh::net
