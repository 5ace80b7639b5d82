#include "sim/core/sim_pool.h"

#include "platform/alloc_count.h"
#include "platform/float_state.h"
#include "platform/spin.h"
#include "sim/core/random.h"
#include "sim/core/require.h"

#include <chrono>
#include <exception>
#include <numeric>
#include <utility>

namespace vh::sim {

namespace {

// The number of the pool worker that this thread is, for jobs that run further jobs.
thread_local std::uint32_t thisWorker = 0;

// Passes of one tick follow each other closely; a worker that went to sleep between them would be missed.
constexpr auto awakeTime = std::chrono::microseconds(20);

}  // namespace

SimPool::SimPool(unsigned workers, const std::vector<int>& cpus) {
    // A limit that struck halfway would leave threads that nobody joins.
    const platform::AllocCount::Scope apart(nullptr);
    threads.reserve(workers);
    try {
        for (std::uint32_t worker = 1; worker <= workers; ++worker) {
            const int cpu = worker < cpus.size() ? cpus[worker] : -1;
            threads.emplace_back([this, worker, cpu] { work(worker, cpu); });
        }
    } catch (const std::exception&) {
        // A container may count threads, and the World ticks the same with fewer.
    }
}

SimPool::~SimPool() {
    {
        const std::lock_guard lock(mutex);
        closing = true;
    }
    wake.notify_all();
    for (std::thread& thread : threads) thread.join();
}

void SimPool::run(std::uint64_t jobs, Job function, void* argument) {
    if (disorder != 0) return runShuffled(jobs, function, argument);
    if (threads.empty() || jobs < 2 || isOpen) {
        for (std::uint64_t index = 0; index < jobs; ++index) function(argument, index, thisWorker);
        return;
    }
    // What a job allocates counts as if the caller had run it.
    struct Call {
        Job function;
        void* argument;
        platform::AllocCount* count;
    } call{function, argument, platform::AllocCount::ofThisThread()};
    open(
        jobs,
        [](void* self, std::uint64_t index, std::uint32_t worker) {
            const Call& called = *static_cast<Call*>(self);
            const platform::AllocCount::Scope counting(called.count);
            called.function(called.argument, index, worker);
        },
        &call);
    finish();
}

void SimPool::runShuffled(std::uint64_t jobs, Job function, void* argument) {
    struct Set {
        Job function;
        void* argument;
        std::vector<std::uint64_t> order;
    } set{function, argument, std::vector<std::uint64_t>(jobs)};
    std::int32_t state = std::exchange(disorder, 0);
    std::iota(set.order.begin(), set.order.end(), 0U);
    for (std::size_t left = set.order.size(); left > 1; --left)
        std::swap(set.order[left - 1],
                  set.order[static_cast<std::size_t>(gameRand(state, static_cast<std::int32_t>(left)))]);
    run(
        jobs,
        [](void* self, std::uint64_t place, std::uint32_t worker) {
            const Set& shuffled = *static_cast<Set*>(self);
            shuffled.function(shuffled.argument, shuffled.order[place], worker);
        },
        &set);
    disorder = state;
}

void SimPool::open(std::uint64_t jobs, Job function, void* argument) {
    require(!isOpen, "a job set is open already");
    count = jobs;
    job = function;
    context = argument;
    next = 0;
    isOpen = true;
    if (threads.empty() || jobs == 0) return;
    ++generation;
    // A worker announces that it sleeps before it looks at the generation for the last time.
    wakeOne();
}

// Waking a thread takes longer than many a set, so the caller wakes one and each wakes the next.
void SimPool::wakeOne() {
    if (sleeping == 0) return;
    { const std::lock_guard lock(mutex); }
    wake.notify_one();
}

void SimPool::start(std::uint64_t jobs, std::function<void(std::uint64_t, std::uint32_t)>& function) {
    const Job call = [](void* argument, std::uint64_t index, std::uint32_t worker) {
        (*static_cast<std::function<void(std::uint64_t, std::uint32_t)>*>(argument))(index, worker);
    };
    open(jobs, call, &function);
}

bool SimPool::help() {
    if (!isOpen) return false;
    const std::uint64_t index = next++;
    if (index >= count) return false;
    runJob(index, 0);
    return true;
}

void SimPool::finish() {
    if (!isOpen) return;
    while (help()) {}
    // Every index is taken; the ones that still run are those of the workers inside.
    if (generation & 1) ++generation;
    for (int pauses = 0; inside > 0; ++pauses) {
        pauses < 4096 ? platform::spinPause() : std::this_thread::yield();
    }
    isOpen = false;
    if (failure) std::rethrow_exception(std::exchange(failure, nullptr));
}

void SimPool::runJob(std::uint64_t index, std::uint32_t worker) {
    try {
        job(context, index, worker);
    } catch (...) {
        const std::lock_guard lock(mutex);
        if (!failure || index < failedIndex) {
            failure = std::current_exception();
            failedIndex = index;
        }
    }
}

void SimPool::work(std::uint32_t worker, int cpu) {
    const platform::FloatState floats;
    thisWorker = worker;
    if (cpu >= 0) pinThisThread(cpu);

    std::uint64_t seen = 0;
    const auto called = [&] {
        const std::uint64_t now = generation;
        return closing || ((now & 1) && now != seen);
    };
    while (!closing) {
        const auto until = std::chrono::steady_clock::now() + awakeTime;
        while (!called() && std::chrono::steady_clock::now() < until) platform::spinPause();
        if (!called()) {
            std::unique_lock lock(mutex);
            ++sleeping;
            wake.wait(lock, called);
            --sleeping;
        }
        if (closing) return;

        wakeOne();  // not inside, where the caller would wait for it
        seen = generation;
        ++inside;
        if ((seen & 1) && generation == seen) {
            for (std::uint64_t index; (index = next++) < count;) runJob(index, worker);
        }
        --inside;
    }
}

SimPool::Session SimPool::session(int requested, const Cpus& cpus, bool shared, bool* automatic) {
    const unsigned usable =
        std::clamp(cpus.performanceCores + cpus.efficiencyCores + cpus.secondThreads, 1u, 64u);
    const unsigned wanted =
        requested < 1 ? std::max(cpus.performanceCores, 1u) : static_cast<unsigned>(requested);
    if (automatic) *automatic = false;
    Session session;
    session.total = std::min(wanted, 2 * usable);
    session.client = shared ? (session.total + 1) / 2 : std::min(session.total, 64u);
    session.server = shared ? std::max(session.total / 2, 1u) : 0;
    return session;
}

SimPool::HandOut SimPool::handOut(const std::vector<int>& cpus, const Session& session, bool shared,
                                  bool pin) {
    HandOut lists;
    if (!pin) return lists;
    const std::size_t count = std::min<std::size_t>(session.total, cpus.size());
    for (std::size_t i = 0; i < count; ++i) {
        const bool toServer = shared && i % 2 == 1;
        std::vector<int>& list = toServer ? lists.server : lists.client;
        if (list.size() < (toServer ? session.server : session.client)) list.push_back(cpus[i]);
    }
    return lists;
}

}  // namespace vh::sim
