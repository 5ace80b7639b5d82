/*
 * Answers the questions of cpus_system.h with the affinity calls of Linux and the text files under
 * /sys. processMask returns a mask kept in the program; setProcessMask walks the threads and
 * changes the kept mask only when the walk succeeds, while setThreadMask leaves it alone. The kept
 * mask starts from the affinity of whichever thread asks first, so that must happen before this
 * thread is narrowed. The look-ups for cores and caches read files, and one that is missing counts
 * as an empty line, 0 or an empty mask.
 */
#include "platform/cpus_system.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <dirent.h>
#include <fstream>
#include <map>
#include <sched.h>
#include <set>
#include <string>
#include <thread>

namespace vh::platform {

namespace {

CpuMask startMask() {
    cpu_set_t set;
    CPU_ZERO(&set);
    CpuMask mask = 0;
    if (::sched_getaffinity(0, sizeof set, &set) == 0) {
        for (int cpu = 0; cpu < 64; ++cpu) {
            if (CPU_ISSET(cpu, &set)) mask |= CpuMask{1} << cpu;
        }
    }
    // Still 0 when the call failed or when the thread may run only on processors above 63.
    if (mask) return mask;
    // hardware_concurrency may return 0, and a count of 0 would shift by 64, which is undefined. A
    // count of 4 shifts by 60 and leaves 0b1111.
    const unsigned count = std::clamp(std::thread::hardware_concurrency(), 1u, 64u);
    return ~CpuMask{0} >> (64 - count);
}

// Linux has affinity for threads only, so the set of the process is kept here.
std::atomic<CpuMask>& keptMask() {
    static std::atomic<CpuMask> mask = startMask();
    return mask;
}

bool setMask(int thread, CpuMask mask) {
    cpu_set_t set;
    CPU_ZERO(&set);
    for (const int cpu : listOf(mask)) CPU_SET(cpu, &set);
    return ::sched_setaffinity(thread, sizeof set, &set) == 0;
}

// A thread inherits the affinity of the one that starts it, so the walk is repeated until it meets none that
// it has not set.
bool setAllThreads(CpuMask mask) {
    // Threads already set, remembered over all walks; a walk that adds none ends the loop.
    std::set<int> done;
    for (bool found = true; found;) {
        found = false;
        DIR* tasks = ::opendir("/proc/self/task");
        // Without /proc only the calling thread can be set.
        if (!tasks) return setMask(0, mask);
        while (const dirent* task = ::readdir(tasks)) {
            const int thread = std::atoi(task->d_name);
            // The entries "." and ".." read as 0 and are skipped here.
            if (thread <= 0 || !done.insert(thread).second) continue;
            found = true;
            // ESRCH means that the thread ended after it was listed, which is no failure.
            if (!setMask(thread, mask) && errno != ESRCH) {
                ::closedir(tasks);
                return false;
            }
        }
        ::closedir(tasks);
    }
    return true;
}

std::string readLine(const std::string& path) {
    std::ifstream file(path);
    std::string line;
    std::getline(file, line);
    return line;
}

unsigned readNumber(const std::string& path) {
    return static_cast<unsigned>(std::strtoul(readLine(path).c_str(), nullptr, 10));
}

CpuMask readMask(const std::string& path) {
    std::vector<int> cpus;
    // A malformed or empty line leaves the list empty, and the mask becomes 0.
    parseCpuList(readLine(path), cpus);
    CpuMask mask = 0;
    for (const int cpu : cpus) {
        if (cpu < 64) mask |= CpuMask{1} << cpu;
    }
    return mask;
}

std::string folderOf(int cpu) { return "/sys/devices/system/cpu/cpu" + std::to_string(cpu); }

}  // namespace

CpuMask processMask() { return keptMask(); }

bool setProcessMask(CpuMask mask) {
    if (setAllThreads(mask)) {
        keptMask() = mask;
        return true;
    }
    // Some threads may have the new mask already, so the walk is run again with the old one.
    setAllThreads(keptMask());
    return false;
}

bool setThreadMask(CpuMask mask) { return setMask(0, mask); }

std::vector<Core> coresOf(CpuMask cpus) {
    // Two kinds of cores show as two lists on some processors and as different capacities on others.
    const CpuMask atoms = readMask("/sys/devices/cpu_atom/cpus");
    std::array<unsigned, 64> capacity{};
    for (const int cpu : listOf(cpus)) {
        capacity[static_cast<std::size_t>(cpu)] = readNumber(folderOf(cpu) + "/cpu_capacity");
    }
    // Where no capacity file exists all entries are 0, none is below the highest, and no core
    // counts as efficient.
    const unsigned highest = *std::max_element(capacity.begin(), capacity.end());

    std::map<int, Core> cores;
    for (const int cpu : listOf(cpus)) {
        const CpuMask siblings = readMask(folderOf(cpu) + "/topology/thread_siblings_list") & cpus;
        // Threads of one core meet under their lowest sibling: with siblings 0 and 8, both
        // processors use key 0 and the core ends with threads 0x101. The map then yields the cores
        // by lowest processor.
        Core& core = cores[siblings ? std::countr_zero(siblings) : cpu];
        core.threads |= CpuMask{1} << cpu;
        core.efficient = atoms ? (atoms >> cpu & 1) != 0 : capacity[static_cast<std::size_t>(cpu)] < highest;
    }
    std::vector<Core> ordered;
    for (const auto& [first, core] : cores) ordered.push_back(core);
    return ordered;
}

std::vector<Ccd> thirdLevelCaches(CpuMask cpus) {
    std::vector<Ccd> groups;
    while (cpus) {
        // Each turn takes the lowest processor left and describes the cache above it.
        const int cpu = std::countr_zero(cpus);
        Ccd group;
        CpuMask sharing = 0;
        for (int index = 0;; ++index) {
            const std::string cache = folderOf(cpu) + "/cache/index" + std::to_string(index);
            const std::string type = readLine(cache + "/type");
            // The cache folders are numbered without gaps, so the first without a type ends the
            // list.
            if (type.empty()) break;
            const unsigned level = readNumber(cache + "/level");
            const unsigned size = readNumber(cache + "/size");  // "32K"
            if (level == 1) (type == "Instruction" ? group.l1Instruction : group.l1Data) = size;
            if (level == 2) group.l2 = size;
            if (level == 3) {
                group.l3 = size;
                sharing = readMask(cache + "/shared_cpu_list") & cpus;
            }
        }
        // One processor without a third-level cache discards the groups found so far too, so
        // callers get either a full picture or none.
        if (!sharing) return {};
        group.cpus = listOf(sharing);
        // The file gives kHz: 4500000 becomes 4500.
        group.megahertz = readNumber(folderOf(cpu) + "/cpufreq/cpuinfo_max_freq") / 1000;
        groups.push_back(std::move(group));
        // Removes the whole group, so that the next turn starts under another cache.
        cpus &= ~sharing;
    }
    return groups;
}

}  // namespace vh::platform
