#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#if defined(__MINGW32__)
#define VH_PRINTF [[gnu::format(gnu_printf, 1, 2)]]
#else
#define VH_PRINTF [[gnu::format(printf, 1, 2)]]
#endif

// What the programs say on the error stream. Most of it holds names that strangers chose: of players, maps,
// files and scripts.
namespace vh {

VH_PRINTF std::string formatted(const char* format, ...);

// The text with all escaped that could end a line, command a terminal or reorder what it shows.
std::string harmless(std::string_view text);

// Prints one harmless line, from any thread.
VH_PRINTF void logLine(const char* format, ...);

// The same for a line that this process has not printed before: data sets are mounted and files are read
// again and again.
void reportOnce(const std::string& line);

// While this lives, a thread of its own prints the lines, so that nobody else ever waits for a log that is
// not read: a paused terminal, a pager, selected text in a console. Lines that find the queue full are left
// out, and the next one says how many. There may be only one at a time.
class LogWriter {
  public:
    using Print = std::function<void(const std::string& lines)>;

    explicit LogWriter(Print print = {});  // to the error stream unless a test wants to see it
    // Prints the rest. Gives up on a reader that takes nothing for a second.
    ~LogWriter();
    LogWriter(const LogWriter&) = delete;
    LogWriter& operator=(const LogWriter&) = delete;

    struct Queue;

  private:
    std::shared_ptr<Queue> queue;
};

}  // namespace vh
