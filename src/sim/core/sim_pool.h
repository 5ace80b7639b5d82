#pragma once

#include "platform/cpus.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <exception>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

namespace vh::sim {

using platform::Ccd;
using platform::cpuListText;
using platform::cpuRangesText;
using platform::detectCcds;
using platform::detectCpus;
using platform::largestL3;
using platform::launchCpus;
using platform::parseCpuList;
using platform::pinnedText;
using platform::pinThisThread;
using platform::setProcessCpus;
using platform::unpinThisThread;
using platform::usableCpu;

// The worker threads of one World. One thread, the one that ticks the World, hands out one set of jobs at a
// time and takes part in it as worker 0. Which thread runs which job is open, so jobs write disjoint data, or
// data that does not depend on the order.
class SimPool {
  public:
    using Job = void (*)(void* context, std::uint64_t index, std::uint32_t worker);

    // Worker i is pinned to entry i of `cpus`; without one, or with a negative one, it goes where the system
    // likes. Entry 0 is the calling thread's business. Where the system has no more threads to give, the pool
    // makes do with those that it has got.
    explicit SimPool(unsigned workers = 0, const std::vector<int>& cpus = {});
    ~SimPool();
    SimPool(const SimPool&) = delete;
    SimPool& operator=(const SimPool&) = delete;

    unsigned workers() const { return static_cast<unsigned>(threads.size()); }
    bool busy() const { return isOpen; }

    // Runs the job for every index below `count`. Without workers, or while a set is open, that happens on
    // the calling thread in order of the index. A job's exception comes out here, that of the lowest index
    // first.
    void run(std::uint64_t count, Job job, void* context);

    // For tests: from now on `run` gives out the jobs of every set in another order. No result may change.
    void shuffle(std::int32_t seed) { disorder = seed; }

    // A parallel pass in steps: the workers begin at once, the caller does something else, helps if it likes,
    // and waits for the rest in `finish`. `job` outlives the set.
    void open(std::uint64_t count, Job job, void* context);
    void start(std::uint64_t count, std::function<void(std::uint64_t, std::uint32_t)>& job);
    // Runs one job that nobody has taken. Returns false when there is none.
    bool help();
    void finish();

    // Calls body(first, end, worker) for [0, total) in pieces of `size`.
    template <class Body>
    void forChunks(std::uint64_t chunks, std::uint64_t size, std::uint64_t total, Body&& body) {
        struct Call {
            Body& body;
            std::uint64_t size, total;
        } call{body, size, total};
        run(
            chunks,
            [](void* argument, std::uint64_t chunk, std::uint32_t worker) {
                const Call& c = *static_cast<Call*>(argument);
                c.body(chunk * c.size, std::min((chunk + 1) * c.size, c.total), worker);
            },
            &call);
    }

    // How many threads a client and the server that it may have started share out between them.
    struct Session {
        unsigned total = 0, client = 0, server = 0;
    };
    struct HandOut {
        std::vector<int> client, server;
    };
    using Cpus = platform::Cpus;
    static Session session(int requested, const Cpus& cpus, bool shared, bool* automatic);
    static HandOut handOut(const std::vector<int>& cpus, const Session& session, bool shared, bool pin);
    static unsigned usableCpus() { return platform::usableCpus(); }

  private:
    void runShuffled(std::uint64_t count, Job job, void* context);
    void work(std::uint32_t worker, int cpu);
    void wakeOne();
    void runJob(std::uint64_t index, std::uint32_t worker);

    // What waiting workers watch, and what a set is. The generation is odd while a set is open: a worker that
    // comes late finds another one than it woke for and stays outside.
    alignas(64) std::atomic<std::uint64_t> generation = 0;
    std::uint64_t count = 0;
    Job job = nullptr;
    void* context = nullptr;
    std::atomic<bool> isOpen = false;

    // Written all the time, so not on the lines that the others read.
    alignas(64) std::atomic<std::uint64_t> next = 0;
    alignas(64) std::atomic<std::uint32_t> inside = 0;  // workers that may still run a job of the set

    alignas(64) std::mutex mutex;  // sleeping and failures
    std::condition_variable wake;
    std::atomic<std::uint32_t> sleeping = 0;
    std::atomic<bool> closing = false;
    std::exception_ptr failure;
    std::uint64_t failedIndex = 0;

    std::int32_t disorder = 0;  // state of the generator that shuffles; 0 = jobs go in order

    std::vector<std::thread> threads;
};

}  // namespace vh::sim
