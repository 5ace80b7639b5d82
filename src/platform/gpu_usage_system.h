#pragma once

#include "platform/gpu_usage.h"

#include <filesystem>
#include <span>

// The sources of a GpuSample. Those that only read text are built on every system, and so tested on every
// one.
namespace vh::platform::system {

// Returns that function of NVIDIA's management library, or null. The library stays loaded.
void* nvidiaFunction(const char* name);
// Asks the operating system itself.
GpuSample ownGpuSample();

// Linux: the busiest of the cards in a folder such as /sys/class/drm.
GpuSample busiestCard(const std::filesystem::path& cards);

// Windows counts the load of each engine of each adapter once for every process.
struct GpuCounter {
    std::string name;
    double value;
};
struct GpuAdapter {
    std::uint32_t luidHigh, luidLow;
    std::string name;
    std::uint64_t dedicatedVideoMemory;
};
// Returns the load of the busiest engine, with the name and the memory of its adapter.
GpuSample aggregate(std::span<const GpuCounter> engines, std::span<const GpuCounter> memories,
                    std::span<const GpuAdapter> adapters);

}  // namespace vh::platform::system
