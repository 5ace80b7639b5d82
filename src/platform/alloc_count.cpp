#include "platform/alloc_count.h"

#include <algorithm>
#include <new>
#include <utility>

namespace vh::platform {

namespace {
thread_local AllocCount* counting = nullptr;
}

AllocCount::AllocCount(std::uint64_t most)
    : limit(static_cast<std::int64_t>(std::min<std::uint64_t>(most, INT64_MAX))),
      outer(std::exchange(counting, this)) {}

AllocCount::~AllocCount() { counting = outer; }

std::uint64_t AllocCount::bytes() const { return static_cast<std::uint64_t>(std::max<std::int64_t>(sum, 0)); }

bool AllocCount::isOn() noexcept { return counting != nullptr; }

void AllocCount::take(std::size_t bytes) {
    if (!counting) return;
    const auto more = static_cast<std::int64_t>(bytes);
    if (counting->sum > counting->limit - more) {
        counting->refused = true;
        throw std::bad_alloc();
    }
    counting->sum += more;
}

void AllocCount::giveBack(std::size_t bytes) noexcept {
    if (counting) counting->sum -= static_cast<std::int64_t>(bytes);
}

}  // namespace vh::platform
