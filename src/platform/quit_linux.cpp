/*
 * Watches another process from a thread that sleeps on two descriptors: one for that process, and
 * one through which the destructor cancels the wait.
 */
#include "platform/quit.h"

#include <cerrno>
#include <csignal>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

namespace vh::platform {

struct ParentWatch::Impl {
    int process = -1;
    int cancel = eventfd(0, EFD_CLOEXEC);
    std::thread thread;

    // False when the watch was cancelled. A kernel without process descriptors is asked now and then.
    bool awaitEnd(pid_t id) const {
        constexpr int askEveryMs = 250;
        // Without a process descriptor, signal 0 merely probes the id. ESRCH means that it is
        // gone, while EPERM still proves that it exists.
        while (process >= 0 || kill(id, 0) == 0 || errno != ESRCH) {
            // poll() skips a negative descriptor, so the cancel event still ends the wait early.
            pollfd events[] = {{cancel, POLLIN, 0}, {process, POLLIN, 0}};
            // With both ready, cancelling wins.
            if (poll(events, 2, process >= 0 ? -1 : askEveryMs) > 0) return events[0].revents == 0;
        }
        return true;
    }
};

ParentWatch::ParentWatch(std::uint32_t processId, std::function<void()> gone)
    : impl(std::make_unique<Impl>()) {
    const auto id = static_cast<pid_t>(processId);
    impl->process = static_cast<int>(syscall(SYS_pidfd_open, id, 0));
    impl->thread = std::thread([watch = impl.get(), id, tell = std::move(gone)] {
        if (watch->awaitEnd(id)) tell();
    });
}

ParentWatch::~ParentWatch() {
    eventfd_write(impl->cancel, 1);
    // Joined before the descriptors close, as the thread still polls them.
    impl->thread.join();
    close(impl->cancel);
    if (impl->process >= 0) close(impl->process);
}

}  // namespace vh::platform
