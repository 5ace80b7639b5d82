#pragma once

#include <cstddef>
#include <cstdint>

namespace vh::platform {

// Adds up what the thread that makes it allocates while it lives; releases are not taken off. Blocks and
// planes report themselves. The ordinary heap counts only in a program that replaces operator new and calls
// note(). Counters nest: only the innermost counts.
class AllocCount {
  public:
    AllocCount();
    ~AllocCount();
    AllocCount(const AllocCount&) = delete;
    AllocCount& operator=(const AllocCount&) = delete;

    std::uint64_t bytes() const { return sum; }

    static void note(std::size_t bytes) noexcept;

  private:
    std::uint64_t sum = 0;
    AllocCount* outer;
};

}  // namespace vh::platform
