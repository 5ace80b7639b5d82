#include "platform/alloc_count.h"

#include <algorithm>
#include <new>

namespace vh::platform {

AllocCount::AllocCount(std::uint64_t most)
    : limit(static_cast<std::int64_t>(std::min<std::uint64_t>(most, INT64_MAX))) {}

std::uint64_t AllocCount::bytes() const { return static_cast<std::uint64_t>(std::max<std::int64_t>(sum, 0)); }

void AllocCount::add(std::size_t bytes) {
    const auto more = static_cast<std::int64_t>(bytes);
    if (sum.fetch_add(more, std::memory_order_relaxed) <= limit.load(std::memory_order_relaxed) - more)
        return;
    sum.fetch_sub(more, std::memory_order_relaxed);
    refuse();
}

void AllocCount::refuse() {
    refused = true;
    throw std::bad_alloc();
}

}  // namespace vh::platform
