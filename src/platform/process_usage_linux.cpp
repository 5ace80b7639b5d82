#include "platform/process_usage.h"

#include <ctime>
#include <fstream>
#include <string>
#include <unistd.h>

namespace vh::platform {

std::optional<ProcessUsage> usageOf(std::int64_t processId) {
    const pid_t pid = processId == ownProcess ? getpid() : static_cast<pid_t>(processId);
    clockid_t clock{};
    timespec time{};
    if (clock_getcpuclockid(pid, &clock) != 0 || clock_gettime(clock, &time) != 0) return std::nullopt;

    std::uint64_t mappedPages = 0, residentPages = 0;
    std::ifstream("/proc/" + std::to_string(pid) + "/statm") >> mappedPages >> residentPages;
    return ProcessUsage{static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9,
                        residentPages * static_cast<std::uint64_t>(sysconf(_SC_PAGESIZE))};
}

}  // namespace vh::platform
