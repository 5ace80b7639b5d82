#include "platform/process_usage.h"

#include <windows.h>
// This one needs the types of the one above.
#include <psapi.h>

namespace vh::platform {
namespace {

double secondsOf(const FILETIME& time) {
    return static_cast<double>(std::uint64_t{time.dwHighDateTime} << 32 | time.dwLowDateTime) * 1e-7;
}

}  // namespace

std::optional<ProcessUsage> usageOf(std::int64_t processId) {
    const DWORD id = processId == ownProcess ? GetCurrentProcessId() : static_cast<DWORD>(processId);
    const HANDLE process = OpenProcess(PROCESS_QUERY_LIMITED_INFORMATION, FALSE, id);
    if (!process) return std::nullopt;

    std::optional<ProcessUsage> usage;
    FILETIME created, ended, kernel, user;
    if (GetProcessTimes(process, &created, &ended, &kernel, &user)) {
        PROCESS_MEMORY_COUNTERS memory{};
        K32GetProcessMemoryInfo(process, &memory, sizeof memory);
        usage = ProcessUsage{secondsOf(kernel) + secondsOf(user), memory.WorkingSetSize};
    }
    CloseHandle(process);
    return usage;
}

}  // namespace vh::platform
