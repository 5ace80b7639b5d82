#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vh::platform {

// Where the output of a child goes. What is not captured goes where this process's own output goes.
enum class Capture : std::uint8_t { Nothing, Output, OutputAndErrors };

enum class ChildLife : std::uint8_t {
    // The child is stopped when its Process is destroyed. Windows also ends it when this process dies;
    // elsewhere the child has to look after that itself, with a ParentWatch.
    Tied,
    // The child runs on by itself, as a program does that starts itself anew.
    Detached,
};

struct SpawnOptions {
    Capture capture = Capture::Nothing;
    ChildLife life = ChildLife::Tied;
};

// A child process. It is started from a list of arguments and never through a shell, so no character of an
// argument has a meaning. It inherits the three standard streams and nothing else.
class Process {
  public:
    // A program without a folder in its name is looked for in PATH. Arguments are UTF-8. Throws the system's
    // reason when the program cannot be started.
    Process(const std::filesystem::path& program, const std::vector<std::string>& arguments,
            SpawnOptions options = {});
    Process(Process&&) noexcept;
    ~Process();

    std::uint32_t id() const;

    // Empty while the child runs; never waits. Death by signal n reads as 128 + n.
    std::optional<int> exitCode();
    // Waits at most `patience` for the child to end. Returns its exit code, or nothing if it still runs.
    std::optional<int> wait(std::chrono::milliseconds patience);

    // Asks the child to end, and ends it by force after `patience`. Windows cannot ask and ends it at once,
    // with code 0. Returns the exit code, also of a child that had ended before.
    int stop(std::chrono::milliseconds patience = std::chrono::seconds(2));
    int kill();

    // Returns the captured output that has arrived since the last call; never waits. A child whose output
    // nobody reads stalls once the pipe is full.
    std::string readOutput();

  private:
    struct Impl;
    std::unique_ptr<Impl> impl;
};

// Quotes one argument so that the usual splitting of a Windows command line gives it back unchanged.
std::string quoteWindowsArgument(std::string_view text);

}  // namespace vh::platform
