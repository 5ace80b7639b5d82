#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

namespace vh::menu {

struct ReplayList {
    struct Entry {
        std::string path, name;
        std::string duration;  // Empty when the file does not tell.
    };

    std::vector<Entry> playable;  // The newest comes first.
    std::size_t otherVersions = 0;
};

// Completes the recordings that a crash has left in the folder, and reads the head of each replay. Whatever
// cannot be read is left out.
ReplayList scanReplays(const std::filesystem::path& folder);

// Returns "59:59" or "1:00:00", and nothing for 0 ticks.
std::string playingTime(std::uint32_t ticks);

}  // namespace vh::menu
