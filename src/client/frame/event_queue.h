#pragma once

#include "client/frame/tick_events.h"

#include <mutex>

namespace vh::client {

// Carries the events of ticks from the thread that ticks to the main thread. Every list is bounded, so a
// picture that falls behind costs old events and never memory.
class EventQueue {
  public:
    // Takes all of `fresh`. It comes back empty, but for one blank smoke tick with the vectors of a used one.
    void add(TickEvents& fresh);

    // The events of all ticks up to this one. They stay where they are until the next call, or clear().
    const TickEvents& takeDue(std::uint32_t tick);

    void clear();

  private:
    std::mutex mutex;
    TickEvents queued;
    TickEvents due;  // The main thread's.
    std::vector<SmokeTick> spareSmoke;
};

}  // namespace vh::client
