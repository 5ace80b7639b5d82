#include "platform/fine_timer.h"

namespace vh::platform {

// Every wait of Linux is fine enough.
FineTimer::FineTimer() = default;
bool FineTimer::sleep(std::chrono::nanoseconds) { return false; }

}  // namespace vh::platform
