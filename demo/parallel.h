#pragma once

#include <atomic>
#include <cstddef>
#include <thread>
#include <vector>

namespace vh::demo {

// The results of work(0) to work(count - 1), in this order whichever thread was first.
template <typename Work>
auto onAllProcessors(std::size_t count, const Work& work) {
    std::vector<decltype(work(std::size_t{}))> results(count);
    std::atomic<std::size_t> next = 0;
    const auto run = [&] {
        for (std::size_t i; (i = next++) < count;) results[i] = work(i);
    };
    std::vector<std::jthread> threads;
    for (unsigned i = 1; i < std::thread::hardware_concurrency(); ++i) threads.emplace_back(run);
    run();
    threads.clear();
    return results;
}

}  // namespace vh::demo
