/*
 * Counts the nanoseconds since the clock object was made and adds startNs, so each clock starts at
 * one second, whatever the system's date.
 */
#include "platform/wall_clock.h"

#include <thread>

namespace vh {

std::uint64_t SteadyClock::ns() const {
    const std::chrono::nanoseconds passed = std::chrono::steady_clock::now() - start;
    return startNs + static_cast<std::uint64_t>(passed.count());
}

void SteadyClock::sleep(std::chrono::nanoseconds time) { std::this_thread::sleep_for(time); }

}  // namespace vh
