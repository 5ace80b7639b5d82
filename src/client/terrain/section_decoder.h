#pragma once

#include "client/terrain/compositor.h"

#include <deque>
#include <span>
#include <thread>

namespace vh::terrain {

// The thread that fills the compositor's cache: first with the sections that the view misses, then, while
// there is room, with all the others of the map.
class SectionDecoder {
  public:
    explicit SectionDecoder(Compositor& into) : compositor(into), thread([this] { work(); }) {}
    ~SectionDecoder();

    void prefetch(std::span<const std::uint16_t> tiles);
    // Replaces the earlier wishes. These tiles come before every prefetch.
    void want(std::span<const std::uint16_t> tiles);
    // Forgets all requests and waits for the section in hand.
    void quiesce();

  private:
    void work();
    bool hasWork() const { return !wanted.empty() || !ahead.empty(); }

    Compositor& compositor;
    std::mutex mutex;
    std::condition_variable changed;
    std::vector<std::uint16_t> wanted;
    std::deque<std::uint16_t> ahead;
    bool busy = false;
    bool stop = false;
    std::thread thread;
};

}  // namespace vh::terrain
