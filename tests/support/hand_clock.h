#pragma once

#include "platform/wall_clock.h"

#include <atomic>

namespace vh::test {

// A clock that moves only when it is told to, or when somebody sleeps on it.
class HandClock final : public WallClock {
  public:
    std::uint64_t ns() const override { return now; }
    void sleep(std::chrono::nanoseconds time) override { advance(time); }

    void advance(std::chrono::nanoseconds time) { now += static_cast<std::uint64_t>(time.count()); }

  private:
    std::atomic<std::uint64_t> now = startNs;
};

}  // namespace vh::test
