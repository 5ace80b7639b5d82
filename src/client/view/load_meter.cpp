#include "client/view/load_meter.h"

#include <algorithm>
#include <chrono>
#include <system_error>
#include <thread>
#include <utility>

namespace vh::client {
namespace {

using Usage = std::optional<platform::ProcessUsage>;

constexpr std::uint64_t gpuEveryMs = 2000;

ProcessLoad loadBetween(const Usage& before, const Usage& now, double seconds) {
    ProcessLoad load{.cpuPercent = {}, .memoryBytes = now ? now->workingSetBytes : 0};
    if (!before || !now || seconds <= 0 || now->cpuSeconds < before->cpuSeconds) return load;
    const unsigned cpus = std::max(1u, std::thread::hardware_concurrency());
    load.cpuPercent = std::min(100.0, (now->cpuSeconds - before->cpuSeconds) * 100 / seconds / cpus);
    return load;
}

}  // namespace

void LoadMeter::read(std::uint64_t nowMs, std::int64_t serverPid) {
    const double seconds = static_cast<double>(nowMs - std::exchange(readAtMs, nowMs)) / 1000;
    const Usage ours = platform::usageOf(platform::ownProcess);
    const Usage servers = serverPid != 0 ? platform::usageOf(serverPid) : std::nullopt;
    client = loadBetween(std::exchange(lastClient, ours), ours, seconds);
    server = loadBetween(std::exchange(lastServer, servers), servers, seconds);
}

const platform::GpuSample& GpuMeter::poll(std::uint64_t nowMs) {
    if (coming.valid()) {
        if (coming.wait_for(std::chrono::seconds(0)) == std::future_status::ready) newest = coming.get();
    } else if (nowMs >= dueMs) {
        dueMs = nowMs + gpuEveryMs;
        try {
            coming = std::async(std::launch::async, platform::gpuSample);
        } catch (const std::system_error&) {
            // The system has no thread for it now.
        }
    }
    return newest;
}

}  // namespace vh::client
