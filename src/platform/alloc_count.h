#pragma once

#include <cstddef>
#include <cstdint>

namespace vh::platform {

// Adds up what the thread that makes it allocates while it lives, less what it frees. Blocks and planes
// report themselves. The ordinary heap counts only in a program that replaces operator new with that of
// allocation.cpp. Counters nest: only the innermost counts.
class AllocCount {
  public:
    // An allocation that would lead beyond `most` bytes throws std::bad_alloc.
    explicit AllocCount(std::uint64_t most = UINT64_MAX);
    ~AllocCount();
    AllocCount(const AllocCount&) = delete;
    AllocCount& operator=(const AllocCount&) = delete;

    std::uint64_t bytes() const;
    // Whether an allocation has failed here, even if whoever asked for it went on without.
    bool hasRefused() const { return refused; }

    static bool isOn() noexcept;
    static void take(std::size_t bytes);
    static void giveBack(std::size_t bytes) noexcept;

  private:
    std::int64_t limit;
    std::int64_t sum = 0;  // Below zero when older memory has been freed.
    bool refused = false;
    AllocCount* outer;
};

}  // namespace vh::platform
