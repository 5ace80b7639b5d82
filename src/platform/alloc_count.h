#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <utility>

namespace vh::platform {

// Adds up what threads allocate while they count here, less what they free. Blocks and planes report
// themselves. The ordinary heap counts only in a program that replaces operator new with that of
// allocation.cpp.
class AllocCount {
  public:
    // An allocation that would lead beyond `most` bytes throws std::bad_alloc.
    explicit AllocCount(std::uint64_t most = UINT64_MAX);
    AllocCount(const AllocCount&) = delete;
    AllocCount& operator=(const AllocCount&) = delete;

    std::uint64_t bytes() const;
    std::uint64_t most() const { return static_cast<std::uint64_t>(limit.load()); }
    // Every further allocation fails, on whatever thread. What is there stays until it is freed.
    void refuseAll() { limit = 0; }
    // For work that may go on for hours without asking for memory: after `refuseAll` it ends here.
    static void endIfRefused() {
        if (current && current->limit.load(std::memory_order_relaxed) == 0) current->refuse();
    }
    // Whether an allocation has failed here, even if whoever asked for it went on without.
    bool hasRefused() const { return refused; }

    // While it lives, its thread counts there and nowhere else; with null it does not count at all.
    class Scope {
      public:
        explicit Scope(AllocCount* count) : outer(std::exchange(current, count)) {}
        ~Scope() { current = outer; }
        Scope(const Scope&) = delete;
        Scope& operator=(const Scope&) = delete;

      private:
        AllocCount* outer;
    };
    // Where this thread counts. Whoever sets other threads to work passes it on to them.
    static AllocCount* ofThisThread() { return current; }

    static void take(std::size_t bytes) {
        if (current) current->add(bytes);
    }
    static void giveBack(std::size_t bytes) noexcept {
        if (current) current->sum.fetch_sub(static_cast<std::int64_t>(bytes), std::memory_order_relaxed);
    }

  private:
    void add(std::size_t bytes);
    [[noreturn]] void refuse();

    static inline constinit thread_local AllocCount* current = nullptr;

    std::atomic<std::int64_t> limit;
    std::atomic<std::int64_t> sum = 0;  // Below zero when older memory has been freed.
    std::atomic<bool> refused = false;
};

}  // namespace vh::platform
