/*
 * Waits in a thread of its own for the end of a process or for a cancel event, which the
 * destructor sets before it joins.
 */
#include "platform/quit.h"
#include "platform/windows_api.h"

#include <thread>

namespace vh::platform {

struct ParentWatch::Impl {
    HANDLE process = nullptr;
    HANDLE cancel = CreateEventW(nullptr, TRUE, FALSE, nullptr);
    std::thread thread;
};

ParentWatch::ParentWatch(std::uint32_t processId, std::function<void()> gone)
    : impl(std::make_unique<Impl>()) {
    impl->process = OpenProcess(SYNCHRONIZE, FALSE, processId);
    // OpenProcess gives this error for an id that no process has.
    const bool missing = !impl->process && GetLastError() == ERROR_INVALID_PARAMETER;
    impl->thread = std::thread([watch = impl.get(), missing, tell = std::move(gone)] {
        // When both are signalled the wait reports the lower index, so cancelling wins.
        const HANDLE events[] = {watch->cancel, watch->process};
        if (missing || WaitForMultipleObjects(2, events, FALSE, INFINITE) == WAIT_OBJECT_0 + 1) tell();
    });
}

ParentWatch::~ParentWatch() {
    SetEvent(impl->cancel);
    impl->thread.join();
    CloseHandle(impl->cancel);
    if (impl->process) CloseHandle(impl->process);
}

}  // namespace vh::platform
