#pragma once

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <utility>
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

// A list that is filled several times in a frame. What it holds at the end says little about what it needs,
// so it remembers the most that it has held since it was last asked.
template <class T>
class RefilledList : public std::vector<T> {
  public:
    void clear() {
        most = std::max(most, this->size());
        std::vector<T>::clear();
    }
    std::size_t takeMost() { return std::max(std::exchange(most, 0), this->size()); }

  private:
    std::size_t most = 0;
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
    template <class T, class Allocator>
    void trimToUse(std::vector<T, Allocator>& list, std::size_t used) {
        if (next == trackers.size()) trackers.emplace_back();
        const std::size_t bytes =
            trackers[next++].observe(used * sizeof(T), list.capacity() * sizeof(T), frame, now);
        if (bytes == 0) return;
        std::vector<T, Allocator> smaller;
        smaller.reserve(bytes / sizeof(T));
        std::move(list.begin(), list.begin() + std::min(list.size(), smaller.capacity()),
                  std::back_inserter(smaller));
        list.swap(smaller);
    }
    // For lists that still hold all that the frame has put into them, or know the most of it.
    void trim(auto&... lists) { (trimToUse(lists, mostOf(lists)), ...); }

  private:
    template <class T>
    static std::size_t mostOf(const std::vector<T>& list) {
        return list.size();
    }
    template <class T>
    static std::size_t mostOf(RefilledList<T>& list) {
        return list.takeMost();
    }

    std::vector<TrimTracker> trackers;
    std::size_t next = 0;
    std::uint64_t frame = 0, now = 0;
};

}  // namespace vh::render
