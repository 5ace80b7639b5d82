#pragma once

#include <cstdint>
#include <optional>

namespace vh::platform {

struct ProcessUsage {
    double cpuSeconds = 0;  // Of all its threads so far, in the kernel and outside.
    std::uint64_t workingSetBytes = 0;
};

constexpr std::int64_t ownProcess = 0;

// Empty when the process has ended or may not be looked at.
std::optional<ProcessUsage> usageOf(std::int64_t processId);

}  // namespace vh::platform
