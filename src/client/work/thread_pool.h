#pragma once

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <exception>
#include <memory>
#include <mutex>
#include <span>
#include <type_traits>
#include <vector>

namespace vh::client {

// A parallel loop for the work of one frame. The calling thread takes part and returns when every chunk has
// run. Only one thread hands out work on a pool. Handing out costs no allocation, and workers sleep between
// jobs: a frame's small jobs wake only as many of them as they can use.
//
// If a chunk throws, the others still run, and the first exception comes out in the caller.
class ThreadPool {
  public:
    // The count includes the calling thread and is brought into 1 to 1024.
    explicit ThreadPool(unsigned participants);
    ~ThreadPool();
    ThreadPool(const ThreadPool&) = delete;
    ThreadPool& operator=(const ThreadPool&) = delete;

    unsigned threads() const { return static_cast<unsigned>(workers.size()) + 1; }

    // The number of the thread that asks: 0 for the one that hands out work, always below threads(). It
    // indexes scratch storage inside a chunk.
    unsigned participant() const;

    // Calls body(first, end) for [0, count) in chunks of eight.
    template <class Body>
    void parallelFor(std::size_t count, Body&& body) {
        if (workers.empty()) return count ? body(std::size_t{0}, count) : void();
        const std::size_t size = std::max<std::size_t>(8, (count + mostChunks - 1) / mostChunks);
        dispatch(jobOf(body, count, nullptr, size), (count + size - 1) / size, threads());
    }

    // Calls body(bounds[i], bounds[i + 1]) for every i, on at most that many threads. Where one thread is all
    // there is, it gets the whole range in one call.
    template <class Body>
    void parallelChunks(std::span<const std::uint32_t> bounds, unsigned maxParticipants, Body&& body) {
        if (bounds.size() < 2 || bounds.back() == bounds.front()) return;
        const std::size_t chunks = bounds.size() - 1;
        if (chunks == 1 || chunks > mostChunks || std::min(threads(), maxParticipants) <= 1)
            return body(std::size_t{bounds.front()}, std::size_t{bounds.back()});
        dispatch(jobOf(body, bounds.back(), bounds.data(), 0), chunks, maxParticipants);
    }

  private:
    static constexpr std::size_t mostChunks = std::size_t{1} << 30;

    struct Job {
        void* body = nullptr;
        void (*call)(void* body, std::size_t first, std::size_t end) = nullptr;
        std::size_t total = 0;
        const std::uint32_t* bounds = nullptr;  // Null: all chunks have chunkSize items.
        std::size_t chunkSize = 0;
    };
    struct Worker;

    template <class Body>
    static Job jobOf(Body& body, std::size_t total, const std::uint32_t* bounds, std::size_t chunkSize) {
        const auto call = [](void* self, std::size_t first, std::size_t end) {
            (*static_cast<Body*>(self))(first, end);
        };
        return {const_cast<std::remove_const_t<Body>*>(&body), call, total, bounds, chunkSize};
    }

    void dispatch(const Job& next, std::size_t chunks, unsigned participants);
    void runChunks();
    void awaitChunks(std::uint64_t chunks);
    void serve(Worker& worker, unsigned number);
    void stopWorkers();

    Job job;
    // The job's chunk count above the index of the next chunk. One addition claims a chunk and learns whether
    // there is one, also for a worker that wakes after its job is over and finds the next.
    alignas(64) std::atomic<std::uint64_t> claim = 0;
    alignas(64) std::atomic<std::uint64_t> done = 0;

    alignas(64) std::mutex mutex;  // Guards `failure` and the caller's sleep.
    std::condition_variable finished;
    std::exception_ptr failure;
    std::vector<std::unique_ptr<Worker>> workers;
};

}  // namespace vh::client
