#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>

namespace vh::net {
class MpClient;
}

namespace vh::client {

class Intake;
class SimDriver;

// Notices that a match stands still although it should run: after 5 seconds, then every 30, and when it moves
// again.
class StallWatch {
  public:
    struct Progress {
        std::uint32_t played = 0, simulated = 0;
        bool operator==(const Progress&) const = default;
    };
    struct Report {
        const char* what;
        std::uint64_t forMs;
    };

    std::optional<Report> look(Progress now, bool shouldRun, std::uint64_t nowMs);

  private:
    Progress last;
    std::uint64_t sinceMs = 0, reportedMs = 0;
    bool stalled = false;
};

// All that can tell whether the line, the server or the simulation is stuck.
struct StallFacts {
    const net::MpClient& session;
    const SimDriver& driver;
    const Intake& intake;
    std::uint32_t played;
    bool catchUp;
};

// Writes one line to the error stream, and adds it to stall.log in the folder if there is one.
void stallReport(const StallWatch::Report& report, const StallFacts& facts, std::uint64_t nowMs,
                 const std::filesystem::path& folder);

}  // namespace vh::client
