#pragma once

#include "platform/cpus.h"

#include <bit>
#include <cstdint>

// What cpus.cpp asks of each system.
namespace vh::platform {

using CpuMask = std::uint64_t;  // bit n is processor n

inline std::vector<int> listOf(CpuMask mask) {
    std::vector<int> cpus;
    for (; mask; mask &= mask - 1) cpus.push_back(std::countr_zero(mask));
    return cpus;
}

struct Core {
    CpuMask threads = 0;
    bool efficient = false;
};

CpuMask processMask();  // at least one processor
bool setProcessMask(CpuMask mask);
bool setThreadMask(CpuMask mask);  // of the calling thread

// The cores that have any of these processors, by their lowest one, with only these as threads. A processor
// of which the system tells nothing is a core of its own.
std::vector<Core> coresOf(CpuMask cpus);

// One entry for each third-level cache under these processors, with processors, cache sizes and clock.
std::vector<Ccd> thirdLevelCaches(CpuMask cpus);

}  // namespace vh::platform
