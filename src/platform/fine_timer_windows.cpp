#include "platform/fine_timer.h"

#include <windows.h>

namespace vh::platform {

FineTimer::FineTimer() {
    constexpr DWORD highResolution = 2;  // Older headers have no name for it, and older systems refuse it.
    if (HANDLE timer = CreateWaitableTimerExW(nullptr, nullptr, highResolution, TIMER_ALL_ACCESS))
        handle.reset(timer, CloseHandle);
}

bool FineTimer::sleep(std::chrono::nanoseconds time) {
    LARGE_INTEGER due;
    due.QuadPart = -(time.count() / 100 + 1);  // A negative time counts from now.
    return handle && SetWaitableTimer(handle.get(), &due, 0, nullptr, nullptr, FALSE) &&
           WaitForSingleObject(handle.get(), 1000) == WAIT_OBJECT_0;
}

}  // namespace vh::platform
