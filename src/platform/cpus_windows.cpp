/*
 * Answers the questions of cpus_system.h through the Windows API. The affinity masks are read from
 * and written to the system directly, so no copy is kept here. Cores and caches come from
 * eachRecord, whose visitors reduce each record to the first processor group and to the processors
 * asked for. If the system gives no records, coresOf still returns one core for each processor,
 * while thirdLevelCaches returns nothing.
 */
#include "platform/cpus_system.h"
#include "platform/windows_api.h"

#include <algorithm>

namespace vh::platform {

namespace {

// Calls `visit` for each record of the kind; the records differ in length.
template <class Visit>
void eachRecord(LOGICAL_PROCESSOR_RELATIONSHIP kind, Visit visit) {
    using Record = SYSTEM_LOGICAL_PROCESSOR_INFORMATION_EX;
    // The first call has no buffer; it fails and only reports the size needed.
    DWORD bytes = 0;
    ::GetLogicalProcessorInformationEx(kind, nullptr, &bytes);
    // Elements of 8 bytes give the records their alignment. The size is rounded up: 50 bytes take
    // 7 elements.
    std::vector<std::uint64_t> buffer((bytes + 7) / 8);
    char* const start = reinterpret_cast<char*>(buffer.data());
    if (!::GetLogicalProcessorInformationEx(kind, reinterpret_cast<Record*>(start), &bytes)) return;
    for (DWORD at = 0; at < bytes;) {
        const Record& record = *reinterpret_cast<const Record*>(start + at);
        visit(record);
        at += record.Size;
    }
}

// Processors beyond the first 64 are in further groups.
CpuMask maskOf(const GROUP_AFFINITY& group) { return group.Group == 0 ? CpuMask{group.Mask} : 0; }

}  // namespace

CpuMask processMask() {
    DWORD_PTR process = 0, system = 0;
    ::GetProcessAffinityMask(::GetCurrentProcess(), &process, &system);
    // Falling back to processor 0 keeps the promise of at least one processor.
    return process ? process : 1;  // 0 for a process that spans several groups
}

bool setProcessMask(CpuMask mask) {
    return ::SetProcessAffinityMask(::GetCurrentProcess(), static_cast<DWORD_PTR>(mask)) != 0;
}

bool setThreadMask(CpuMask mask) {
    return ::SetThreadAffinityMask(::GetCurrentThread(), static_cast<DWORD_PTR>(mask)) != 0;
}

std::vector<Core> coresOf(CpuMask cpus) {
    // The speed is kept beside the core, because the fastest one is known only after the last
    // record.
    struct Rated {
        Core core;
        int speed;
    };
    std::vector<Rated> rated;
    int fastest = 0;
    CpuMask told = 0;
    eachRecord(RelationProcessorCore, [&](const auto& record) {
        // The efficiency class, which MinGW's headers still count among the reserved bytes. Higher is faster.
        const int speed = reinterpret_cast<const BYTE*>(&record.Processor)[1];
        // Taken over all cores, also those outside the mask, so a process confined to slow cores
        // still sees them as efficient.
        fastest = std::max(fastest, speed);
        // A core lies within one group, so its first group mask is the whole of it.
        const CpuMask threads = maskOf(record.Processor.GroupMask[0]) & cpus;
        if (threads) rated.push_back({{threads, false}, speed});
        told |= threads;
    });

    std::vector<Core> cores;
    // With speeds 0 and 1 the cores of speed 0 are efficient; with equal speeds none is.
    for (const Rated& each : rated) cores.push_back({each.core.threads, each.speed < fastest});
    // Processors that no record named become cores of their own, and the sort below puts them in
    // their place.
    for (const int cpu : listOf(cpus & ~told)) cores.push_back({CpuMask{1} << cpu, false});
    std::sort(cores.begin(), cores.end(), [](const Core& a, const Core& b) {
        return std::countr_zero(a.threads) < std::countr_zero(b.threads);
    });
    return cores;
}

std::vector<Ccd> thirdLevelCaches(CpuMask cpus) {
    // The clock stands only in the registry, and only the nominal one.
    DWORD megahertz = 0, bytes = sizeof megahertz;
    ::RegGetValueA(HKEY_LOCAL_MACHINE, "HARDWARE\\DESCRIPTION\\System\\CentralProcessor\\0", "~MHz",
                   RRF_RT_REG_DWORD, nullptr, &megahertz, &bytes);

    std::vector<Ccd> groups;
    // The first pass only finds the third-level caches. The smaller ones need a second pass, since
    // their records may come before that of the group they belong to.
    eachRecord(RelationCache, [&](const auto& record) {
        const CpuMask sharing = maskOf(record.Cache.GroupMask) & cpus;
        if (record.Cache.Level != 3 || !sharing) return;
        Ccd& group = groups.emplace_back();
        group.cpus = listOf(sharing);
        // CacheSize is in bytes, the field in KiB.
        group.l3 = record.Cache.CacheSize / 1024;
        group.megahertz = megahertz;
    });
    eachRecord(RelationCache, [&](const auto& record) {
        const unsigned size = record.Cache.CacheSize / 1024;
        for (Ccd& group : groups) {
            // Only the caches above the lowest processor of the group count, so the sizes are
            // those of one core and not a sum. For a group of 4 to 7, the mask must have bit 4.
            if (!(maskOf(record.Cache.GroupMask) >> group.cpus.front() & 1)) continue;
            if (record.Cache.Level == 2) group.l2 = size;
            if (record.Cache.Level == 1) {
                (record.Cache.Type == CacheInstruction ? group.l1Instruction : group.l1Data) = size;
            }
        }
    });
    return groups;
}

}  // namespace vh::platform
