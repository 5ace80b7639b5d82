#include "client/work/thread_pool.h"

#include "platform/spin.h"

#include <chrono>
#include <system_error>
#include <thread>
#include <utility>

namespace vh::client {

struct ThreadPool::Worker {
    std::mutex mutex;
    std::condition_variable wake;
    std::uint64_t generation = 0;  // One up for each job that it is asked to join.
    bool stop = false;
    std::thread thread;
};

namespace {

thread_local const ThreadPool* poolOfThread = nullptr;
thread_local unsigned numberOfThread = 0;

}  // namespace

ThreadPool::ThreadPool(unsigned participants) {
    try {
        for (unsigned number = 1; number < std::min(participants, 1024U); ++number) {
            Worker& worker = *workers.emplace_back(std::make_unique<Worker>());
            worker.thread = std::thread([this, &worker, number] { serve(worker, number); });
        }
    } catch (const std::system_error&) {
        workers.pop_back();  // The system has no thread for it, and the loops run the same with fewer.
    } catch (...) {
        stopWorkers();
        throw;
    }
}

ThreadPool::~ThreadPool() { stopWorkers(); }

void ThreadPool::stopWorkers() {
    for (const auto& worker : workers) {
        const std::lock_guard lock(worker->mutex);
        worker->stop = true;
        worker->wake.notify_one();
    }
    for (const auto& worker : workers)
        if (worker->thread.joinable()) worker->thread.join();
}

unsigned ThreadPool::participant() const { return poolOfThread == this ? numberOfThread : 0; }

void ThreadPool::dispatch(const Job& next, std::size_t chunks, unsigned participants) {
    job = next;
    done = 0;
    claim = std::uint64_t{chunks} << 32;  // Last, so that whoever claims a chunk sees the whole job.

    const std::size_t sharing = std::min<std::size_t>({chunks, participants, threads()});
    for (std::size_t i = 0; i + 1 < sharing; ++i) {
        Worker& worker = *workers[i];
        {
            const std::lock_guard lock(worker.mutex);
            ++worker.generation;
        }
        worker.wake.notify_one();
    }
    runChunks();
    awaitChunks(chunks);
    if (failure) std::rethrow_exception(std::exchange(failure, nullptr));
}

void ThreadPool::runChunks() {
    for (;;) {
        const std::uint64_t word = claim.fetch_add(1);
        const std::uint64_t chunks = word >> 32, index = word & 0xFFFFFFFF;
        if (index >= chunks) return;
        try {
            if (job.bounds) {
                job.call(job.body, job.bounds[index], job.bounds[index + 1]);
            } else {
                const std::size_t first = index * job.chunkSize;
                job.call(job.body, first, std::min(first + job.chunkSize, job.total));
            }
        } catch (...) {
            const std::lock_guard lock(mutex);
            if (!failure) failure = std::current_exception();
        }
        if (++done == chunks) {
            const std::lock_guard lock(mutex);
            finished.notify_one();
        }
    }
}

// The last chunks mostly end within microseconds of each other, which is less than a sleep and a wake-up.
void ThreadPool::awaitChunks(std::uint64_t chunks) {
    if (done == chunks) return;
    const auto spinUntil = std::chrono::steady_clock::now() + std::chrono::microseconds(20);
    while (done != chunks && std::chrono::steady_clock::now() < spinUntil) platform::spinPause();
    std::unique_lock lock(mutex);
    finished.wait(lock, [&] { return done == chunks; });
}

void ThreadPool::serve(Worker& worker, unsigned number) {
    poolOfThread = this;
    numberOfThread = number;
    for (std::uint64_t seen = 0;;) {
        {
            std::unique_lock lock(worker.mutex);
            worker.wake.wait(lock, [&] { return worker.stop || worker.generation != seen; });
            if (worker.stop) return;
            seen = worker.generation;
        }
        runChunks();
    }
}

}  // namespace vh::client
