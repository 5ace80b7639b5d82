#pragma once

#include "platform/socket.h"

#include <memory>

namespace vh::platform {

enum class Interest : std::uint8_t { None, Read, Write, ReadAndWrite };

// A socket that has failed or was hung up counts as both: the next read or write tells what happened.
struct Readiness {
    bool readable = false;
    bool writable = false;
};

// The things that a loop sleeps on. It is filled anew for each wait and keeps its memory.
class PollSet {
  public:
    PollSet();
    ~PollSet();

    void clear();
    // Returns the index under which `at` answers. An entry without interest or handle is never ready.
    std::size_t add(Waitable handle, Interest interest);

    // Sleeps until an entry is ready, the time is over or a signal arrives. False when the system refuses.
    bool wait(std::chrono::nanoseconds timeout);
    Readiness at(std::size_t index) const;

  private:
    struct Entries;
    std::unique_ptr<Entries> entries;
};

// Sleeps until the socket is ready. False when the deadline comes first.
bool waitFor(const Socket& socket, Interest interest, Deadline deadline);

// Ends the wait of a loop from another thread or from a signal handler. The loop watches `handle` for reading
// and calls `drain` before it looks at what it was woken for.
class Waker {
  public:
    Waker();  // throws when the system has no descriptor left

    Waitable handle() const { return heard.handle(); }
    void wake() const noexcept;
    void drain() const;

  private:
    Socket heard, rung;
};

}  // namespace vh::platform
