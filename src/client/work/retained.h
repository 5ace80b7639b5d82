#pragma once

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <vector>

namespace vh::render {

// Decides when a list that is kept from frame to frame should give memory back: when it has needed less than
// half of it for two windows of 60 frames and 2.5 seconds. A list that grows again soon after is given longer
// windows. All sizes are bytes.
class TrimTracker {
  public:
    // Returns the capacity to shrink to, or 0.
    std::size_t observe(std::size_t used, std::size_t capacity, std::uint64_t frame, std::uint64_t nowMs);

  private:
    void judgeLastTrim(std::size_t capacity, std::uint64_t nowMs);

    bool started = false, primed = false;
    std::uint64_t windowFrame = 0, windowMs = 0;
    std::size_t lastPeak = 0, peak = 0;
    std::size_t trimmedTo = 0;  // 0 once the last trim has been judged
    std::uint64_t trimmedAtMs = 0;
    std::uint64_t scale = 1;
};

// The trackers of one owner. At the end of each frame it calls `beginPass`, and then `trim` for its lists,
// always in the same order.
class RetainedLists {
  public:
    void beginPass(std::uint64_t nowMs) {
        ++frame;
        now = nowMs;
        next = 0;
    }

    // `used` is the most elements that this frame has needed. Those beyond it may be dropped.
    template <class T>
    void trimToUse(std::vector<T>& list, std::size_t used) {
        if (next == trackers.size()) trackers.emplace_back();
        const std::size_t bytes =
            trackers[next++].observe(used * sizeof(T), list.capacity() * sizeof(T), frame, now);
        if (bytes == 0) return;
        std::vector<T> smaller;
        smaller.reserve(bytes / sizeof(T));
        std::move(list.begin(), list.begin() + std::min(list.size(), smaller.capacity()),
                  std::back_inserter(smaller));
        list.swap(smaller);
    }
    // For lists that still hold all that the frame has put into them.
    void trim(auto&... lists) { (trimToUse(lists, lists.size()), ...); }

  private:
    std::vector<TrimTracker> trackers;
    std::size_t next = 0;
    std::uint64_t frame = 0, now = 0;
};

}  // namespace vh::render
