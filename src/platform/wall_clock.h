#pragma once

#include <chrono>
#include <cstdint>

namespace vh {

// The time of the client. Only loops, roads and the simulation driver hold a clock; rules get the time as an
// argument. The count begins at one second, so that 0 is free to mean "never". Any thread may read it.
class WallClock {
  public:
    static constexpr std::uint64_t startNs = 1'000'000'000;

    virtual ~WallClock() = default;

    virtual std::uint64_t ns() const = 0;
    virtual void sleep(std::chrono::nanoseconds time) = 0;

    std::uint64_t ms() const { return ns() / 1'000'000; }
};

// The clock of the running program. It never goes back.
class SteadyClock final : public WallClock {
  public:
    std::uint64_t ns() const override;
    void sleep(std::chrono::nanoseconds time) override;

  private:
    std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
};

}  // namespace vh
