#pragma once

#include <cstdint>
#include <filesystem>
#include <fstream>

namespace vh::crt {
struct Rule;
}

namespace vh::app {

// Returns where the log for a snapshot of the map editor goes. All snapshots of one folder share it.
std::filesystem::path scenarioTracePath(const std::filesystem::path& logFolder,
                                        const std::filesystem::path& snapshot);

// Tells a map's author which of his rules fired, and when. One thread at a time may write to it.
class ScenarioTraceLog {
  public:
    // Replaces the file, and throws when it cannot. The records stop at `limit` bytes.
    explicit ScenarioTraceLog(const std::filesystem::path& file, std::uint64_t limit = 4 << 20);

    // All numbers count from 0. A negative action stands for the group itself.
    void append(int tick, int player, int group, int action, const crt::Rule* rule);

  private:
    std::ofstream out;
    std::uint64_t bytesLeft;
};

}  // namespace vh::app
