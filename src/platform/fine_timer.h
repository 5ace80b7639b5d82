#pragma once

#include <chrono>
#include <memory>

namespace vh::platform {

// For short sleeps on a system whose ordinary waits end only at its clock's next tick, up to 16 ms late.
class FineTimer {
  public:
    FineTimer();

    // Sleeps that long, but at most a second. False, without sleeping, where the system has no such timer or
    // needs none: the caller then waits in the ordinary way.
    bool sleep(std::chrono::nanoseconds time);

  private:
    std::shared_ptr<void> handle;
};

}  // namespace vh::platform
