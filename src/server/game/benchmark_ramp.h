#pragma once

#include "net/wire/command.h"
#include "server/limits/time.h"

#include <cstdint>
#include <optional>

namespace vh::srv {

// Releases the waves of a benchmark over one minute of real time, however slowly the ticks run.
class BenchmarkRamp {
  public:
    // Call it for every tick of a game of benchmark level 1 to 6. Returns the command that this tick needs.
    std::optional<net::Command> step(std::uint8_t level, Time now);

  private:
    std::optional<Time> start;
    std::int32_t released = 0;
    bool finished = false;
};

}  // namespace vh::srv
