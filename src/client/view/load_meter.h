#pragma once

#include "platform/gpu_usage.h"
#include "platform/process_usage.h"

#include <cstdint>
#include <future>
#include <optional>

namespace vh::client {

struct ProcessLoad {
    std::optional<double> cpuPercent;  // Of all hardware threads, since the reading before.
    std::uint64_t memoryBytes = 0;     // 0 when it could not be read.
};

// What the game and its local server ask of the processor.
class LoadMeter {
  public:
    // `serverPid` is 0 without a local server.
    void read(std::uint64_t nowMs, std::int64_t serverPid);

    ProcessLoad client, server;
    std::uint64_t readAtMs = 0;

  private:
    std::optional<platform::ProcessUsage> lastClient, lastServer;
};

// The graphics card's load. It is read on another thread, because an answer can take many frames.
class GpuMeter {
  public:
    // Returns the newest answer, and asks again if that is due.
    const platform::GpuSample& poll(std::uint64_t nowMs);

  private:
    platform::GpuSample newest;
    std::future<platform::GpuSample> coming;
    std::uint64_t dueMs = 0;
};

}  // namespace vh::client
