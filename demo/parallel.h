/*
 * Spreads numbered jobs over several threads: each thread draws the next index from a shared
 * counter and writes its result to that index, and the first exception is thrown again once all
 * have stopped.
 */
#pragma once

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <exception>
#include <mutex>
#include <thread>
#include <vector>

namespace vh::demo {

// The results of work(0) to work(count - 1), in this order whichever thread was first.
template <typename Work>
auto onAllProcessors(std::size_t count, const Work& work) {
    std::vector<decltype(work(std::size_t{}))> results(count);
    std::atomic<std::size_t> next = 0;
    std::once_flag first;
    std::exception_ptr fault;
    const auto run = [&] {
        try {
            for (std::size_t i; (i = next++) < count;) results[i] = work(i);
        } catch (...) {
            std::call_once(first, [&] { fault = std::current_exception(); });
            next = count;
        }
    };
    std::vector<std::jthread> threads;
    // Counting starts at 1 because the caller works too; if the number of processors is unknown
    // (0), it works alone.
    for (std::size_t i = 1; i < std::min<std::size_t>(count, std::thread::hardware_concurrency()); ++i)
        threads.emplace_back(run);
    run();
    // Clearing joins the threads, so fault and results are complete before they are read.
    threads.clear();
    if (fault) std::rethrow_exception(fault);
    return results;
}

}  // namespace vh::demo
