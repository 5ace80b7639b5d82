#include "platform/large_results.h"

#include <sys/mman.h>

namespace vh::platform {

void reserveLarge(Bytes& bytes, std::size_t size) {
    constexpr std::uintptr_t page = std::uintptr_t{2} << 20;
    bytes.reserve(size);
    const std::uintptr_t start = reinterpret_cast<std::uintptr_t>(bytes.data());
    const std::uintptr_t first = (start + page - 1) / page * page, end = (start + size) / page * page;
    // Only advice: a system without large pages gives small ones.
    if (first < end) ::madvise(reinterpret_cast<void*>(first), end - first, MADV_HUGEPAGE);
}

}  // namespace vh::platform
