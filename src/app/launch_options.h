#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

namespace vh::app {

struct LaunchOptions {
    std::string dataDir;
    std::string playMap;  // A snapshot from the map editor: it is played at once, without the title screen.
    std::string gameMod;  // The one pack to tick for that.

    // Set when the command line has been answered, or refused, and there is nothing more to do.
    std::optional<int> exitCode;
};

// Reads the arguments behind the program's name. Prints the help, the version, or why they are refused.
LaunchOptions releaseGate(std::span<const std::string> arguments);

// The arguments for a fresh start of this program: without those that were meant for one run.
std::vector<std::string> clientRestartArguments(std::span<const std::string> arguments);

}  // namespace vh::app
