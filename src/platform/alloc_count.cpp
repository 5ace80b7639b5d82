#include "platform/alloc_count.h"

#include <utility>

namespace vh::platform {

namespace {
thread_local AllocCount* counting = nullptr;
}

AllocCount::AllocCount() : outer(std::exchange(counting, this)) {}

AllocCount::~AllocCount() { counting = outer; }

void AllocCount::note(std::size_t bytes) noexcept {
    if (counting) counting->sum += bytes;
}

}  // namespace vh::platform
