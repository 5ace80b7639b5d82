#pragma once

#include <cstdint>
#include <filesystem>
#include <vector>

namespace vh::net {

struct RecoveredReplay {
    std::filesystem::path path;
    std::uint32_t ticks = 0;
};

// Turns the recordings that a crash has left in the folder into replays of their whole ticks, and removes
// those that have none. It says so on the error stream. Running recordings and those of other versions stay
// untouched.
std::vector<RecoveredReplay> recoverReplayParts(const std::filesystem::path& folder);

}  // namespace vh::net
