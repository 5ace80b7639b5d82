/*
 * Measures the load of the graphics card, first through NVIDIA's library and, if that gives
 * neither a load nor a memory size, through the operating system. The library's state lives in one
 * static object behind a mutex. The two functions in `system` do the arithmetic for the other
 * sources: busiestCard picks among folders of small text files, aggregate adds up named counters.
 * Both work only on what they are handed, whatever system they run on.
 */
#include "platform/gpu_usage_system.h"

#include <algorithm>
#include <cmath>
#include <compare>
#include <cstdio>
#include <fstream>
#include <map>
#include <mutex>

namespace vh::platform {
namespace {

// A function of NVIDIA's library. Those return 0 for success; one that the driver lacks just fails.
template <class... Arguments>
class NvidiaCall {
  public:
    // The name is looked up once, here. If it is not found the pointer stays null, and calls just
    // return false.
    explicit NvidiaCall(const char* name)
        : function(reinterpret_cast<int (*)(Arguments...)>(system::nvidiaFunction(name))) {}
    bool operator()(Arguments... arguments) const { return function && function(arguments...) == 0; }

  private:
    int (*function)(Arguments...);
};

// Initialises the library on the first sample and shuts it down at destruction. The mutex covers
// `initialised` and the calls that sample() makes.
class Nvml {
  public:
    ~Nvml() {
        if (initialised) shutdown();
    }

    GpuSample sample() {
        const std::lock_guard lock(mutex);
        // A success is kept; a failure is tried again at the next sample.
        initialised = initialised || init();
        Device device = nullptr;
        if (!initialised || !deviceAt(0, &device) || !device) return {};

        GpuSample result;
        // The readings are independent: one that fails or is out of range leaves its fields empty
        // and the others still count.
        if (Rates busy{}; rates(device, &busy) && busy.graphics <= 100) result.utilization = busy.graphics;
        if (Memory bytes{}; memory(device, &bytes) && bytes.used <= bytes.total) {
            result.memoryUsed = bytes.used;
            result.memoryTotal = bytes.total;
        }
        // The call is offered 255 of the 256 zeroed bytes, so the last one still ends the text.
        if (char text[256]{}; name(device, text, sizeof text - 1)) result.name = text;
        return result;
    }

  private:
    using Device = void*;
    struct Rates {
        unsigned graphics, memory;
    };
    // The library fills this by position, so the order and the width of the fields must stay.
    struct Memory {
        std::uint64_t total, unused, used;
    };

    NvidiaCall<> init{"nvmlInit_v2"}, shutdown{"nvmlShutdown"};
    NvidiaCall<unsigned, Device*> deviceAt{"nvmlDeviceGetHandleByIndex_v2"};
    NvidiaCall<Device, Rates*> rates{"nvmlDeviceGetUtilizationRates"};
    NvidiaCall<Device, Memory*> memory{"nvmlDeviceGetMemoryInfo"};
    NvidiaCall<Device, char*, unsigned> name{"nvmlDeviceGetName"};
    std::mutex mutex;
    bool initialised = false;
};

// A missing file and one that does not start with a number both give nothing.
std::optional<std::uint64_t> numberIn(const std::filesystem::path& file) {
    std::uint64_t number = 0;
    return std::ifstream(file) >> number ? std::optional(number) : std::nullopt;
}

// The compiler-made comparison goes field by field. It lets Engine be the key of a map and lets
// aggregate match a counter to its memory.
struct Memory {
    unsigned luidHigh = 0, luidLow = 0, physical = 0;
    auto operator<=>(const Memory&) const = default;
};
struct Engine {
    Memory memory;
    unsigned index = 0;
    auto operator<=>(const Engine&) const = default;
};

// The upper bound, 2 to the 64th, keeps the later cast to std::uint64_t defined. NaN and infinity
// fail the first test.
bool isMeasured(const system::GpuCounter& counter) {
    return std::isfinite(counter.value) && counter.value >= 0 && counter.value < 0x1p64;
}

// sscanf stores %n only once everything before it has matched, so typeAt stays 0 for a foreign
// name. "pid_12_luid_0x0_0x1a_phys_0_eng_3_engtype_3D" gives luidLow 26 and index 3. The process
// number is read but dropped, which lets aggregate add up the processes.
std::optional<Engine> engineNamed(const std::string& name) {
    Engine e;
    unsigned process = 0;
    int typeAt = 0;
    std::sscanf(name.c_str(), "pid_%u_luid_0x%x_0x%x_phys_%u_eng_%u_engtype_%n", &process, &e.memory.luidHigh,
                &e.memory.luidLow, &e.memory.physical, &e.index, &typeAt);
    return typeAt > 0 && typeAt < std::ssize(name) ? std::optional(e) : std::nullopt;
}

// The whole name must match: with text left over, `end` falls short of the length, and after a
// mismatch it is still -1.
std::optional<Memory> memoryNamed(const std::string& name) {
    Memory m;
    int end = -1;
    std::sscanf(name.c_str(), "luid_0x%x_0x%x_phys_%u%n", &m.luidHigh, &m.luidLow, &m.physical, &end);
    return end == std::ssize(name) ? std::optional(m) : std::nullopt;
}

}  // namespace

GpuSample gpuSample() {
    // Built by the first call, which also looks up the library's functions.
    static Nvml nvml;
    const GpuSample sample = nvml.sample();
    return sample.hasValue() ? sample : system::ownGpuSample();
}

GpuSample system::busiestCard(const std::filesystem::path& cards) {
    GpuSample busiest;
    std::error_code missing;
    for (const auto& card : std::filesystem::directory_iterator(cards, missing)) {
        const std::filesystem::path device = card.path() / "device";
        const auto percent = numberIn(device / "gpu_busy_percent");
        // An empty utilization compares as less than any number, so the first readable card is
        // taken even at 0 percent. On a tie the earlier card stays.
        if (!percent || *percent > 100 || busiest.utilization >= static_cast<double>(*percent)) continue;
        busiest = {.utilization = static_cast<double>(*percent),
                   .memoryUsed = numberIn(device / "mem_info_vram_used").value_or(0),
                   .memoryTotal = numberIn(device / "mem_info_vram_total").value_or(0)};
    }
    return busiest;
}

GpuSample system::aggregate(std::span<const GpuCounter> engines, std::span<const GpuCounter> memories,
                            std::span<const GpuAdapter> adapters) {
    std::map<Engine, double> loads;
    // Adds the shares of all processes on the same engine and stops at 100: 60 and 55 make 100,
    // not 115.
    for (const GpuCounter& counter : engines)
        if (const auto engine = engineNamed(counter.name); engine && isMeasured(counter))
            loads[*engine] = std::min(100.0, loads[*engine] + counter.value);
    if (loads.empty()) return {};

    // The maximum is taken over single engines, not their sum, since one full engine already holds
    // up its work. On a tie the first key in map order wins.
    const auto [engine, load] = *std::ranges::max_element(loads, {}, [](const auto& e) { return e.second; });
    const Memory memory = engine.memory;
    GpuSample sample{.utilization = load, .name = "GPU (Windows busiest engine)"};
    const auto adapter = std::ranges::find_if(adapters, [&](const GpuAdapter& a) {
        return a.luidHigh == memory.luidHigh && a.luidLow == memory.luidLow;
    });
    if (adapter != adapters.end()) {
        sample.name = adapter->name;
        sample.memoryTotal = adapter->dedicatedVideoMemory;
    }
    // Memory must match in the physical index too, while the adapter above is found by its LUID
    // alone. A name that does not parse equals no memory.
    const auto used = std::ranges::find_if(
        memories, [&](const GpuCounter& c) { return isMeasured(c) && memoryNamed(c.name) == memory; });
    if (used != memories.end()) sample.memoryUsed = static_cast<std::uint64_t>(used->value);
    return sample;
}

}  // namespace vh::platform
