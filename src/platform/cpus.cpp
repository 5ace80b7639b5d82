/*
 * Translates between the 64-bit processor masks of the system layer and the lists, counts and
 * texts that callers use. Detection takes the mask of the process, asks for the cores or caches
 * under it and sorts them. Narrowing goes the other way: a list becomes a mask, is cut down to the
 * processors of the launch and is handed to the system. That cut rests on what launchCpus saw on
 * its first call, so the first call must come before any narrowing. The text functions at the end
 * touch no system state.
 */
#include "platform/cpus.h"

#include "base/report.h"
#include "platform/cpus_system.h"

#include <algorithm>
#include <atomic>
#include <charconv>

namespace vh::platform {

namespace {

// Lets unpinThisThread skip the system call in a process that has pinned nothing.
std::atomic<bool> everPinned = false;

CpuMask maskOf(const std::vector<int>& cpus) {
    CpuMask mask = 0;
    for (const int cpu : cpus) {
        // The range is checked before the shift, since shifting a 64-bit value by a negative count
        // or by 64 and more is undefined.
        if (cpu >= 0 && cpu < 64) mask |= CpuMask{1} << cpu;
    }
    return mask;
}

}  // namespace

const std::vector<int>& launchCpus() {
    // Evaluated once, on the first call; later calls return the same list even after
    // setProcessCpus has changed the mask.
    static const std::vector<int> cpus = listOf(processMask());
    return cpus;
}

Cpus detectCpus() {
    Cpus found;
    const std::vector<Core> cores = coresOf(processMask());
    // Two passes, so that performance cores come first in the list.
    for (const bool efficient : {false, true}) {
        for (const Core& core : cores) {
            if (core.efficient != efficient) continue;
            ++(efficient ? found.efficiencyCores : found.performanceCores);
            // The lowest thread stands for the core: threads 0b1100 give processor 2 here.
            found.list.push_back(std::countr_zero(core.threads));
        }
    }
    for (const Core& core : cores) {
        // Clearing the lowest bit leaves the further threads: 0b1100 becomes 0b1000, which adds
        // processor 3.
        for (const int cpu : listOf(core.threads & (core.threads - 1))) {
            ++found.secondThreads;
            found.list.push_back(cpu);
        }
    }
    found.pinnable = true;
    return found;
}

std::vector<Ccd> detectCcds() {
    std::vector<Ccd> groups = thirdLevelCaches(processMask());
    for (Ccd& group : groups) {
        group.threads = static_cast<unsigned>(group.cpus.size());
        for (const Core& core : coresOf(maskOf(group.cpus))) {
            ++(core.efficient ? group.efficiencyCores : group.performanceCores);
        }
    }
    std::sort(groups.begin(), groups.end(),
              [](const Ccd& a, const Ccd& b) { return a.cpus.front() < b.cpus.front(); });
    return groups;
}

int largestL3(const std::vector<Ccd>& groups) {
    int best = -1;
    unsigned size = 0;
    for (std::size_t i = 0; i < groups.size(); ++i) {
        // A tie leaves no winner until something larger comes: sizes 32, 32, 96 give 0, then -1,
        // then 2. Sizes of 0 equal the starting value and so never win.
        if (groups[i].l3 > size) {
            size = groups[i].l3;
            best = static_cast<int>(i);
        } else if (groups[i].l3 == size) {
            best = -1;
        }
    }
    return best;
}

unsigned usableCpus() { return static_cast<unsigned>(std::popcount(processMask())); }

bool usableCpu(int cpu) { return cpu >= 0 && cpu < 64 && (processMask() >> cpu & 1); }

bool setProcessCpus(const std::vector<int>& cpus) {
    const CpuMask launch = maskOf(launchCpus());
    const CpuMask wanted = cpus.empty() ? launch : launch & maskOf(cpus);
    // An empty intersection fails here, before the system is asked.
    return wanted && setProcessMask(wanted);
}

bool pinThisThread(int cpu) {
    if (usableCpu(cpu) && setThreadMask(CpuMask{1} << cpu)) {
        everPinned = true;
        return true;
    }
    static std::atomic<bool> told = false;
    // The exchange lets one thread through, so the message appears once even if several fail
    // together.
    if (!told.exchange(true)) {
        logLine("sim threads: could not pin a thread to cpu %d; it is left unpinned", cpu);
    }
    return false;
}

void unpinThisThread() {
    // The flag belongs to the process, so a thread that was not pinned itself is also set to the
    // process mask.
    if (everPinned) setThreadMask(processMask());
}

std::string cpuListText(const std::vector<int>& cpus) {
    std::string text;
    for (const int cpu : cpus) text += (text.empty() ? "" : ",") + std::to_string(cpu);
    return text;
}

std::string cpuRangesText(const std::vector<int>& cpus) {
    std::string text;
    for (std::size_t first = 0, last; first < cpus.size(); first = last + 1) {
        // Runs join only where each number is one above the last: 1,3,4,5 gives "1", then "3-5".
        last = first;
        while (last + 1 < cpus.size() && cpus[last + 1] == cpus[last] + 1) ++last;
        text += (text.empty() ? "" : ",") + std::to_string(cpus[first]);
        if (last > first) text += "-" + std::to_string(cpus[last]);
    }
    return text;
}

bool parseCpuList(std::string_view text, std::vector<int>& cpus) {
    const char* at = text.data();
    const char* const end = at + text.size();
    const auto number = [&](int& value) {
        // The digit test refuses a minus sign, which from_chars would accept for an int.
        if (at == end || *at < '0' || *at > '9') return false;
        const auto read = std::from_chars(at, end, value);
        at = read.ptr;
        // The limit also bounds how many entries a range such as 0-65535 can add.
        return read.ec == std::errc() && value <= 65535;
    };

    std::vector<int> found;
    for (;;) {
        int first = 0;
        if (!number(first)) return false;
        int last = first;
        if (at != end && *at == '-') {
            ++at;
            if (!number(last) || last < first) return false;
        }
        for (int cpu = first; cpu <= last; ++cpu) found.push_back(cpu);
        if (at == end) break;
        // After a comma the loop demands another number, so "1," is malformed, as is an empty
        // text.
        if (*at++ != ',') return false;
    }
    cpus = std::move(found);
    return true;
}

std::string pinnedText(const std::string& cpuList, unsigned unpinned) {
    if (cpuList.empty()) return {};
    std::string text = " pinned to cpus " + cpuList;
    if (unpinned > 0) {
        text += "; " + std::to_string(unpinned) + (unpinned == 1 ? " thread" : " threads") + " not pinned";
    }
    return text;
}

}  // namespace vh::platform
