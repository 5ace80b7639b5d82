#pragma once

#include <string>
#include <string_view>
#include <vector>

// The logical processors of this computer, and which of them this process and its threads may use. Only the
// numbers 0 to 63 count; higher ones are ignored.
namespace vh::platform {

struct Cpus {
    unsigned performanceCores = 0;
    unsigned efficiencyCores = 0;
    unsigned secondThreads = 0;  // further hardware threads of cores that are counted above
    std::vector<int> list;       // in that order, each group by core
    bool pinnable = false;
};

// Cores that share one third-level cache. What the system does not tell is 0.
struct Ccd {
    std::vector<int> cpus;
    unsigned performanceCores = 0, efficiencyCores = 0, threads = 0;
    unsigned l1Data = 0, l1Instruction = 0, l2 = 0,
             l3 = 0;  // KiB; the first two levels are those of one core
    unsigned megahertz = 0;
};

// The processors this process was started with. Call it first in `main`, before anything narrows them.
const std::vector<int>& launchCpus();

Cpus detectCpus();
std::vector<Ccd> detectCcds();                  // by lowest processor; empty when the system does not tell
int largestL3(const std::vector<Ccd>& groups);  // -1 when no cache is larger than all others

unsigned usableCpus();  // of this process at present, at least 1
bool usableCpu(int cpu);

// Keeps this process, all its threads, on those of its first processors that are listed; an empty list gives
// back all of them. False, and nothing changed, when none remains or the system refuses.
bool setProcessCpus(const std::vector<int>& cpus);
bool pinThisThread(int cpu);
void unpinThisThread();

std::string cpuListText(const std::vector<int>& cpus);    // "1,3,4,5"
std::string cpuRangesText(const std::vector<int>& cpus);  // "1,3-5"
bool parseCpuList(std::string_view text,
                  std::vector<int>& cpus);  // either form; leaves `cpus` when malformed
std::string pinnedText(const std::string& cpuList, unsigned unpinned);

}  // namespace vh::platform
